-- Our own company, for whoever chooses the tool: a click picks it, the next one sends it there, round all that is in its way.
-- A patrol keeps watch at the edge of the wood. It chases whoever comes near, and goes home when he is gone. The gun on the lighthouse turns after us.
local Groups, Terrain, Team, Vector2, Vector3 = Norq.Gameplay.UnitGroup, Norq.Gameplay.Terrain, Norq.ArcadeTeam, Engine.Vector2, Engine.Vector3
local Color, Object, route = Engine.Color, Engine.Object, require("Roads")

local BLOWS = 5 -- so many fell a man
local HOME, ROUND = Vector3(86, 0, 142), { Vector3(118, 0, 102), Vector3(134, 0, 104), Vector3(150, 0, 101) }
local NEAR = 3 -- how far from a stop on its way the company sees the next one
local LIFT = Vector3(0, 0.3, 0) -- so that lines don't sink into the ground
local RANGE = 55 -- of the gun
local TEAL, CORAL = Color(0.184, 0.651, 0.627, 1), Color(0.894, 0.404, 0.29, 1)

local function data(name)
    local archives = Norq.Framework.Archives
    return archives:Get(archives:Load("units/" .. name), Norq.UnitData)
end

local function away(a, b) return ((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) ^ 0.5 end

local Company = {}
Company.__index = Company

function Company.new(map, camera)
    local signs = map.land.transform:Find("Orders")
    local self = setmetatable({ lens = map.lens, tower = map.land.transform:Find("Tower"), ring = signs:Find("Ring"), way = signs:Find("Way"):GetComponent(Engine.LineRenderer), rest = signs:Find("Rest"):GetComponent(Norq.TerrainMarchLineRenderer), blows = {} }, Company)
    Groups.onAttackEffect:AddListener(function(hit) self:count(hit.receiver) end)
    map:tool("COMPANY", function(point) self:order(point) end, nil, function(isChosen)
        self:clear()
        if not isChosen then return end
        self.own = self:raise(Team.PLAYER, HOME, TEAL, 24, 12, 7)
        self.patrol = self:raise(Team.ENEMY, ROUND[1], CORAL, 8, 8, 3) -- who shoots less far doesn't chase us as far
        self.patrol:Patrol(ROUND, 1, 3)
        self.gun = Groups:Create(self.tower.position, Engine.Quaternion.identity, "Gun")
        Norq.TowerGunUnit.Create(self.gun, data("Archer"), Vector3(0, 0, 0), self.tower, 2) -- who aims it
        local wish = camera.wish
        wish.x, wish.z, wish.away = (HOME.x - 128) / 20, (HOME.z - 128) / 20, 3
    end)
    return self
end

-- Swords in front, archers behind them.
function Company:raise(team, place, color, swords, archers, reach)
    local group = Engine.SceneObject("Company"):AddComponent(Norq.PveBattleUnitGroup)
    group.transform.position = Vector3(place.x, Terrain:GetAltitude(Vector2(place.x, place.z)), place.z)
    local leader = group:Create(team)
    group:CreateUnits(swords, data("Swordsman"), 9, 1, 0.5, 1)
    group:IncBatch()
    group:CreateUnits(archers, data("Archer"), 8, 1, reach, 2)
    group:UpdatePlacements(true)
    Groups:SetColor(leader, color)
    return group
end

function Company:clear()
    for _, name in ipairs { "own", "patrol" } do
        if self[name] then Object.Destroy(self[name].sceneObject) end
        self[name] = nil
    end
    if self.gun then Groups:Remove(self.gun) end
    self.gun, self.isAimed, self.blows, self.stops = nil, false, {}, {}
    self:pick(false)
end

function Company:pick(isPicked)
    self.isPicked = isPicked
    self.ring.sceneObject:SetActive(isPicked)
    self.way.sceneObject:SetActive(isPicked)
    self.rest.sceneObject:SetActive(isPicked)
    if self.own then Groups:SetOutline(self.own:GetHandle(), isPicked) end
end

function Company:order(point)
    if not self.own then return end
    local hit = Groups:PickPlacements(self.lens, self.lens:WorldToScreenPoint(point), 0.5, Team.PLAYER)
    if hit.Index ~= 0 then self:pick(not self.isPicked)
    elseif self.isPicked then
        self.stops = route(self.own.transform.position, point)
        self:march()
    end
end

-- To the next stop, with a line from there to the last one.
function Company:march()
    self.own:March(self.stops[1])
    local points = {}
    for i, stop in ipairs(self.stops) do points[i] = Vector2(stop.x, stop.z) end
    self.rest:UpdateLineWithDistancePercent(0)
    self.rest:Setup(points)
    self.rest:UpdateLineWithDistancePercent(1)
end

function Company:goOn()
    if not self.stops[2] or away(self.own.transform.position, self.stops[1]) > NEAR and not self.own:IsIdle() then return end
    table.remove(self.stops, 1)
    self:march()
end

-- Scripts own the outcome.
function Company:count(unit)
    if not self.own then return end
    local blows = (self.blows[unit.Index] or 0) + 1
    self.blows[unit.Index] = blows
    if blows == BLOWS then Norq.PveBattleUnit.Die(unit) end
end

-- The gun looks only at those who are near, and around when nobody is.
function Company:aim()
    local isNear = self.own ~= nil and away(self.own.transform.position, self.tower.position) < RANGE
    if isNear == self.isAimed then return end
    self.isAimed = isNear
    if isNear then Groups:Attack(self.gun, self.own:GetHandle()) else Groups:Idle(self.gun) end
end

function Company:advance()
    if not self.gun then return end
    self:aim()
    for _, name in ipairs { "own", "patrol" } do
        local group = self[name]
        if group and Groups:CountAliveMembers(group:GetHandle()) == 0 then
            if name == "own" then self:pick(false) end
            Object.Destroy(group.sceneObject)
            self[name] = nil
        end
    end
    if self.own then self:goOn() end
    if not self.isPicked then return end
    local leader = self.own:GetHandle()
    self.ring.position = Groups:GetTranslation(leader) + LIFT
    self.ring.localScale = Vector3(1, 1, 1) * (Groups:GetRadius(leader) + 2.5)
    self.way.positionCount = 0
    if Groups:IsArrive(leader) then return end
    Groups:RenderMarchLine(leader, self.way)
    for i = 0, self.way.positionCount - 1 do self.way:SetPosition(i, self.way:GetPosition(i) + LIFT) end
end

return Company
