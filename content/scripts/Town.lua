-- A house for whoever chooses the tool: it is carried over the town's ground, where green cells turn red if it can't stand there. A click sets it down.
local Vector2, Vector2Int, Vector3, Object = Engine.Vector2, Engine.Vector2Int, Engine.Vector3, Engine.Object
local Terrain, Nav, floor, abs = Norq.Gameplay.Terrain, Norq.Gameplay.Nav, math.floor, math.abs

local SIDE = 14 -- cells that a house needs each way; a unit has four
local HOME = Vector3(142, 2.5, 192) -- the middle of the plot

local Town = {}
Town.__index = Town

function Town.new(map, camera)
    local archives = Norq.Framework.Archives
    local function load(name, kind) return archives:Get(archives:Load(name), kind) end
    local ground = Engine.SceneObject("Town")
    ground.transform:SetParent(map.land.transform, true)
    local self = setmetatable({ ground = ground, houses = {}, pattern = load("map/Home", Engine.SceneObject) }, Town)
    self.plots, self.paint = ground:AddComponent(Norq.TerrainConstructableBlocks), ground:AddComponent(Norq.TerrainConstructableBlockRenderer)
    self.cells = load("map/Cells", Engine.Material)
    self.plots:Initialize(load("map/Plots", Engine.Object), 0) -- which also lays fog over all that was seen
    self.plots:ProvideBlockRenderer(self.paint)
    map:tool("TOWN", function(point) self:set(point) end, function(point) self:carry(point) end, function(isChosen)
        if not isChosen then return self:leave() end
        self:enter()
        local wish = camera.wish
        wish.x, wish.z, wish.away, wish.turn = (HOME.x - 128) / 20, (HOME.z - 128) / 20, 2.4, 0
    end)
    return self
end

function Town:enter()
    self:leave()
    self.paint:SetMaterial(self.cells)
    self.carried = self:build()
    self:carry(HOME)
end

function Town:leave()
    if self.carried then Object.Destroy(self.carried) end
    self.carried = nil
    self.paint:SetMaterial(nil)
end

-- All plots are free again.
function Town:clear()
    for _, house in ipairs(self.houses) do
        Object.Destroy(house.body)
        Terrain:RemoveObstacle(house.rooms)
        Nav:RemoveObstacle(house.walls)
    end
    self.houses = {}
end

function Town:build()
    local house = Object.Instantiate(self.pattern, self.ground.transform)
    house.layer = 15
    return house
end

-- The lowest cell of a house in the middle of which the point lies.
local function corner(point) return floor(point.x * 4) - SIDE // 2, floor(point.z * 4) - SIDE // 2 end

function Town:isFree(x, y)
    for _, house in ipairs(self.houses) do
        if abs(house.x - x) < SIDE and abs(house.y - y) < SIDE then return false end
    end
    return self.plots:Validate(x, y, SIDE, SIDE)
end

-- The cells are painted anew: first those under the carried house, so that taken ones show on top.
function Town:carry(point)
    if not self.carried then return end
    local x, y = corner(point)
    local size = Vector2Int(SIDE, SIDE)
    local place = Vector3((x + SIDE / 2) / 4, self.plots:GetAltitude(point.x, point.z), (y + SIDE / 2) / 4)
    self.carried.transform.position = place
    self.plots:SetBlockRendererPosition(self.paint, Vector3((place.x + HOME.x) / 2, place.y, (place.z + HOME.z) / 2)) -- both are in the picture
    self.paint:RemoveAllBlocks()
    self.paint:CreateBlock(Vector2Int(x, y), size, true)
    for _, house in ipairs(self.houses) do self.paint:CreateBlock(Vector2Int(house.x, house.y), size, false) end
end

function Town:set(point)
    if not self.carried then return end
    local x, y = corner(point)
    if self:isFree(x, y) then
        self:carry(point)
        local place = self.carried.transform.position
        self.houses[#self.houses + 1] = {
            x = x, y = y, body = self.carried,
            rooms = Terrain:CreateObstacle(place, 3), -- no trees there
            walls = Nav:CreateObstacle(Vector2(place.x, place.z), Vector2(SIDE / 4, SIDE / 4)), -- and nobody walks through them
        }
        self.carried = self:build()
        point = Vector3(point.x + SIDE / 4 + 1, point.y, point.z)
    end
    self:carry(point)
end

return Town
