-- An interactive demo in which the player builds houses. A new house follows the pointer until a click places it. Cells
-- on the ground are red where the house can't stand.
local Vector2Int, Vector3 = Engine.Vector2Int, Engine.Vector3
local Object = Engine.Object
local load = require("Load")
local floor, abs, min, max = math.floor, math.abs, math.min, math.max

local SIDE = 14 -- side length of a house, in cells of 0.25 world units
local HOME = Vector3(142, 2.5, 192) -- the plot's centre
local REACH = 7 -- how far a house can be carried from HOME, so that the plot stays in view
local STEPS = { 0, 3.5, -3.5, 7, -7 } -- offsets from HOME to possible places for a house, nearest first
local RISING = 2 -- seconds in which a new house grows to its full height

local Town = {}
Town.__index = Town

function Town.new(map)
    local ground, homes = Engine.SceneObject("Town"), Engine.SceneObject("Homes")
    ground.transform:SetParent(map.land.transform, true)
    homes.transform:SetParent(ground.transform, true)
    local self = setmetatable({ ground = ground, homes = homes, houses = {} }, Town)
    self.pattern = load("map/Home", Engine.SceneObject)
    self.cells = load("map/Cells", Engine.Material)
    self.plots = ground:AddComponent(Norq.TerrainConstructableBlocks)
    self.paint = ground:AddComponent(Norq.TerrainConstructableBlockRenderer)
    self.plots:Initialize(load("map/Plots", Engine.Object), 0) -- this also resets which land the player has explored
    self.plots:ProvideBlockRenderer(self.paint)
    local function carry(point) self:carry(point) end
    map:tool("TOWN", {
        view = { HOME.x, HOME.z, 2.4, 0, 55 }, -- a steep view, because otherwise a rock would hide the plot
        click = function(point) self:set(point) end,
        drag = carry, carry = carry,
        choose = function(isChosen)
            if isChosen then self:enter() else self:leave() end
        end,
    })
    return self
end

function Town:enter()
    self:leave()
    self.paint:SetMaterial(self.cells)
    self.carried = self:build()
    self:carry(self:findSpot())
end

function Town:leave()
    if self.carried then Object.Destroy(self.carried) end
    self.carried = nil
    self.paint:SetMaterial(nil)
end

-- Hides or shows the houses. They are hidden while an interactive demo needs the ground on which they stand.
function Town:hide(isHidden)
    self.homes:SetActive(not isHidden)
    self.paint:SetMaterial(self.carried and not isHidden and self.cells or nil)
end

-- Removes all houses.
function Town:clear()
    for _, house in ipairs(self.houses) do Object.Destroy(house.body) end
    self.houses = {}
end

function Town:build()
    local house = Object.Instantiate(self.pattern, self.homes.transform)
    house.layer = 15
    return house
end

-- Returns the lowest coordinates of the cells that a house covers if its centre is at `point`.
local function corner(point) return floor(point.x * 4) - SIDE // 2, floor(point.z * 4) - SIDE // 2 end

function Town:isFree(x, y)
    for _, house in ipairs(self.houses) do
        if abs(house.x - x) < SIDE and abs(house.y - y) < SIDE then return false end
    end
    return self.plots:Validate(x, y, SIDE, SIDE)
end

-- Returns a free place for a house near the plot's centre, or the centre if there is none.
function Town:findSpot()
    for _, z in ipairs(STEPS) do
        for _, x in ipairs(STEPS) do
            local spot = HOME + Vector3(x, 0, z)
            if self:isFree(corner(spot)) then return spot end
        end
    end
    return HOME
end

-- Moves the house that the player is placing, and colours the ground under all houses.
function Town:carry(point)
    if not self.carried then return end
    self.carried:SetActive(true)
    local function clamp(at, middle) return min(max(at, middle - REACH), middle + REACH) end
    point = Vector3(clamp(point.x, HOME.x), point.y, clamp(point.z, HOME.z))
    local x, y = corner(point)
    local size = Vector2Int(SIDE, SIDE)
    local place = Vector3((x + SIDE / 2) / 4, self.plots:GetAltitude(point.x, point.z), (y + SIDE / 2) / 4)
    self.carried.transform.position = place
    -- Cells are only drawn around this point, which is halfway between the house and the plot's centre.
    local between = Vector3((place.x + HOME.x) / 2, place.y, (place.z + HOME.z) / 2)
    self.plots:SetBlockRendererPosition(self.paint, between)
    self.paint:RemoveAllBlocks()
    self.paint:CreateBlock(Vector2Int(x, y), size, true)
    -- Other houses are added last, so that the ground is red where the new house would overlap them.
    for _, house in ipairs(self.houses) do self.paint:CreateBlock(Vector2Int(house.x, house.y), size, false) end
end

function Town:set(point)
    if not self.carried then return end
    local x, y = corner(point)
    if self:isFree(x, y) then
        self:carry(point)
        self.carried.transform:Find("Walls").sceneObject:SetActive(true) -- obstacles that keep units out
        self.carried.transform.localScale = Vector3(1, 0.02, 1)
        Tweener.scaleY(self.carried, 1, RISING)
        self.houses[#self.houses + 1] = { x = x, y = y, body = self.carried }
        self.carried = self:build()
        self.carried:SetActive(false) -- hidden until the pointer moves
        return
    end
    self:carry(point)
end

return Town
