-- The feast when a lighthouse is lit: people leave the nearest houses, look at the lamp and wave, and gulls fly up.
local Areas, People, Nav = Norq.Gameplay.AreaOfInterest, Norq.Gameplay.Civilians, Norq.Gameplay.Nav
local Object, Vector2, Vector3 = Engine.Object, Engine.Vector2, Engine.Vector3
local Ground, Townsperson = require("Ground"), require("Townsperson")
local load = require("Load")
local random, pi = math.random, math.pi

local HOUSE = 1 -- type of a house in the map's data
local HOUSES, FAMILY, GULLS = 5, 3, 12
-- Distances from a house's centre: where people come out, where the house is no longer in their way, and roughly how
-- far they walk at most.
local DOOR, FREE, SQUARE = 3, 7, 9
local WAVES = 0.5 -- how often each person waves per second
local RISING = 18 -- time in a gull's animation shortly before it flies up, in seconds

local Feast = {}
Feast.__index = Feast

function Feast.new(map)
    local self = setmetatable({ land = map.land.transform, gull = load("map/Gull") }, Feast)
    self.houses, self.people, self.gulls = {}, {}, {}
    local keys = Areas:GetMapObjectAOIKeys():GetEnumerator()
    while keys:MoveNext() do
        local key = keys.Current
        if key.type == HOUSE then self.houses[#self.houses + 1] = Areas:GetMapObjectPosition(key) end
    end
    return self
end

-- Returns a place where the people from a house can gather: in the direction `ahead` from the house, but not behind an
-- obstacle such as a cliff.
local function findSquare(house, ahead)
    local distance = DOOR
    for next = FREE, SQUARE do
        if Nav:HasObstacle(Vector2(house.x + ahead.x * next, house.z + ahead.z * next), 1) then break end
        distance = next
    end
    return house + ahead * distance
end

-- Begins the feast at a lighthouse. `x` and `z` are where the camera looks: the nearest houses to that point take part.
function Feast:open(light, x, z)
    self:close()
    local lamp, view = Ground.at(light.x, light.z), Ground.at(x, z)
    table.sort(self.houses, function(a, b) return (a - view).magnitude < (b - view).magnitude end)
    for i = 1, HOUSES do
        local house = self.houses[i]
        local ahead = Vector3(lamp.x - house.x, 0, lamp.z - house.z).normalized
        local square = findSquare(house, ahead)
        for j = 1, FAMILY do
            local side = Vector3(ahead.z, 0, -ahead.x) * (1.5 * (j - (FAMILY + 1) / 2))
            local person = Townsperson.new(house + ahead * DOOR + side, i + j)
            People:March(person, square - ahead * random() + side * 1.5)
            People:SetLookAtTarget(person, lamp)
            self.people[#self.people + 1] = person
        end
    end
    for i = 1, GULLS do
        local angle, reach = 2 * pi * i / GULLS, 4 + 5 * random()
        local place = Ground.at(light.x + reach * math.sin(angle), light.z + reach * math.cos(angle))
        local gull = Object.Instantiate(self.gull, self.land)
        gull.transform:SetPositionAndRotation(place, Engine.Quaternion.Euler(0, 360 * random(), 0))
        local day = gull:GetComponent(Engine.Playables.PlayableDirector)
        day.time = RISING + random()
        day:Play()
        self.gulls[i] = gull
    end
end

function Feast:close()
    for _, person in ipairs(self.people) do People:Remove(person) end
    for _, gull in ipairs(self.gulls) do Object.Destroy(gull) end
    self.people, self.gulls = {}, {}
end

function Feast:advance()
    for _, person in ipairs(self.people) do
        if People:IsMarchDone(person) and random() < WAVES * Engine.Time.deltaTime then Townsperson.wave(person) end
    end
end

return Feast
