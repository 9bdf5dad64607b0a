-- The three lighthouses. The land around a lit lighthouse belongs to the player, and around a dark one to the enemy.
local Terrain, Vector2, Vector3 = Norq.Gameplay.Terrain, Engine.Vector2, Engine.Vector3

local LIGHTS = {
    { name = "HarbourLight", x = 38, z = 150, reach = 9, regions = { 6 } },
    { name = "HillLight", x = 150, z = 154, reach = 14, regions = { 2, 3 } },
    { name = "RockLight", x = 228, z = 116, reach = 9, regions = { 4, 5 } },
}
local TEAL, CORAL = 1, 3 -- channels of the influence texture: the player's and the enemy's
local PACE = 8 -- speed at which the colour spreads, in units per second
-- How many lighthouses must be lit before the enemy's guards disappear from the hill on the toy island, and before the
-- burnt clearing on the playable land is green again.
local HILL, ALL = 2, 3
local OURS, THEIRS = 1, 2 -- owners of a region: the player and the enemy

local Lights = {}
Lights.__index = Lights

function Lights.new(map)
    local self = setmetatable({ burning = 0, map = map, lights = {} }, Lights)
    local toys, land = map.table.transform, map.land.transform
    self.guards = toys:Find("Guards").sceneObject
    self.clearing = land:Find("Waste").sceneObject
    for i, light in ipairs(LIGHTS) do
        local toy = toys:Find(light.name)
        local influence = Norq.TerrainInfluenceRenderer.CreateRevealer()
        influence.translation, influence.radius = Vector3(light.x, 0, light.z), 0
        light.toy, light.influence = toy:Find("Tower") or toy, influence
        self.lights[i] = light
    end
    return self
end

-- Switches the beams and the lamp of a lighthouse on or off.
local function show(tower, isBurning)
    local beams = tower:Find("Light")
    -- Switches each beam separately, because the level of detail activates and deactivates their parent.
    for i = 0, beams.childCount - 1 do beams:GetChild(i).sceneObject:SetActive(isBurning) end
    tower:Find("Lamp").sceneObject:SetActive(isBurning)
end

-- Lights the first `count` lighthouses, beginning with the harbour's.
function Lights:burn(count)
    self.burning = count
    self.guards:SetActive(count < HILL)
    self.clearing:SetActive(count < ALL)
    for i, light in ipairs(self.lights) do
        show(light.toy, i <= count)
        if light.tower then show(light.tower, i <= count) end
    end
end

-- Gives each lighthouse's regions to its owner, and changes the colour of the land around it.
function Lights:claim()
    for i, light in ipairs(self.lights) do
        local influence, isOurs = light.influence, i <= self.burning
        local channel = isOurs and TEAL or CORAL
        if influence.channel ~= channel then influence.channel, influence.radius = channel, 0 end
        for _, region in ipairs(light.regions) do self.map:give(region, isOurs and OURS or THEIRS) end
    end
end

-- Spreads the colour of each lighthouse's owner over the land around it.
function Lights:advance()
    for i, light in ipairs(self.lights) do
        light.influence.radius = math.min(light.influence.radius + PACE * Engine.Time.deltaTime, light.reach)
        -- The lighthouses on the playable land are only created when they come into view. The lamp of each new
        -- lighthouse is switched on or off here.
        if not light.tower then
            local kind, place = Norq.TerrainEditor.TerrainTower, Vector2(light.x, light.z)
            local isThere, _, tower = Terrain:TryTakeUserdata(kind, place, 25)
            if isThere then
                light.tower = tower.transform:Find("Tower")
                show(light.tower, i <= self.burning)
            end
        end
    end
end

return Lights
