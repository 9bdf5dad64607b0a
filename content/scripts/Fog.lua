-- An interactive demo with fog over the land that the player hasn't explored. The fog lifts around a boat, and where the
-- player clicks.
local Vector2Int, Vector3 = Engine.Vector2Int, Engine.Vector3
local sin, cos, pi = math.sin, math.cos, math.pi

local SIDE, CELL = 256, 8
local RADIUS = 118 -- distance of the boat from the island's centre
local ROUND, START = 90, 10 -- seconds for a round; how long the boat has already been sailing when it first appears

-- Returns the explored areas in a server's format: eight bytes that the game doesn't need, then a bit for each cell,
-- column by column. Cells near the town are explored.
local function known()
    local cells, bytes = SIDE // CELL, { 0, 0, 0, 0, 0, 0, 0, 0 }
    for i = 0, cells * cells - 1 do
        local x, z = i // cells * CELL + CELL / 2, i % cells * CELL + CELL / 2
        if i % 8 == 0 then bytes[#bytes + 1] = 0 end
        if (x - 112) ^ 2 + (z - 200) ^ 2 < 44 ^ 2 then bytes[#bytes] = bytes[#bytes] | 1 << i % 8 end
    end
    return string.char(table.unpack(bytes))
end

local Fog = {}
Fog.__index = Fog

function Fog.new(map)
    local land = map.land.transform
    local self = setmetatable({ map = map, time = START }, Fog)
    self.fog, self.boat = land:Find("Fog").sceneObject, land:Find("Boat")
    local glade = land:Find("Glade")
    map:tool("FOG", {
        view = { 92, 165, 8.5 },
        click = function(point)
            glade.position = point
            glade.sceneObject:SetActive(true)
        end,
        choose = function(isChosen)
            self.boat.sceneObject:SetActive(isChosen)
            glade.sceneObject:SetActive(false)
        end,
    })
    return self
end

-- Sets whether there is fog in the story. Interactive demos ignore this setting.
function Fog:show(isShown) self.isShown = isShown end

function Fog:advance()
    local isThere = self.boat.sceneObject.activeSelf or self.isShown and not self.map.chosen
    if isThere ~= self.fog.activeSelf then self.fog:SetActive(isThere) end
    -- The explored areas can only be set while the fog is active.
    if self.fog.activeInHierarchy and not self.bits then
        self.bits = Norq.TerrainWarMaskBits(known(), Vector2Int(SIDE, SIDE), CELL)
        self.bits:Init()
    end
    if not self.boat.sceneObject.activeSelf then return end
    self.time = self.time + Engine.Time.deltaTime
    local angle = self.time * 2 * pi / ROUND
    self.boat.position = Vector3(SIDE / 2 - cos(angle) * RADIUS, -1.3, SIDE / 2 + sin(angle) * RADIUS)
    self.boat.eulerAngles = Vector3(0, angle * 180 / pi, 0)
end

return Fog
