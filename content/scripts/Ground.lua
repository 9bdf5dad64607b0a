-- Functions for positions on the land. They ignore the height (y) of their arguments.
local Vector2 = Engine.Vector2
local Vector3 = Engine.Vector3

local Ground = {}

function Ground.height(x, z) return Norq.Gameplay.Terrain:GetAltitude(Vector2(x, z)) end

function Ground.at(x, z) return Vector3(x, Ground.height(x, z), z) end

-- Returns the distance between two places.
function Ground.away(a, b) return ((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) ^ 0.5 end

-- Returns the difference in height between two places.
function Ground.step(a, b) return math.abs(Ground.height(a.x, a.z) - Ground.height(b.x, b.z)) end

return Ground
