-- Companies of both sides. A click picks one of ours, the next sends it there, round all that is in its way, and it fights whoever it meets.
local Groups, Terrain, Team, Object = Norq.Gameplay.UnitGroup, Norq.Gameplay.Terrain, Norq.ArcadeTeam, Engine.Object
local Vector2, Vector3, Color, route = Engine.Vector2, Engine.Vector3, Engine.Color, require("Roads")

local BLOWS = 5 -- so many fell a man
local NEAR = 3 -- how far from a stop on its way a company sees the next one
local SIGHT = 26 -- how far a company of ours sees through fog
local RANGE = 55 -- of a gun
local LIFT = Vector3(0, 0.3, 0) -- so that lines don't sink into the ground
local COLORS = { [Team.PLAYER] = Color(0.184, 0.651, 0.627, 1), [Team.ENEMY] = Color(0.894, 0.404, 0.29, 1) }

local function data(name)
    local archives = Norq.Framework.Archives
    return archives:Get(archives:Load(name), Norq.UnitData)
end

local function away(a, b) return ((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) ^ 0.5 end

local Army = {}
Army.__index = Army

function Army.new(map, sounds)
    local signs = Object.Instantiate(map.land.transform:Find("Orders").sceneObject, map.land.transform).transform
    local self = setmetatable({
        lens = map.lens, land = map.land.transform, sounds = sounds, companies = {}, blows = {}, raised = 0, isFight = false,
        ring = signs:Find("Ring"), way = signs:Find("Way"):GetComponent(Engine.LineRenderer), rest = signs:Find("Rest"):GetComponent(Norq.TerrainMarchLineRenderer),
    }, Army)
    Groups.onAttackEffect:AddListener(function(hit) self:count(hit.receiver) end)
    return self
end

-- Swords in front, archers behind them, who shoot that far and look three times as far, then cannons. Gives the group back, for orders.
function Army:raise(team, x, z, swords, archers, reach, cannons)
    local body = Engine.SceneObject("Company")
    body.transform:SetParent(self.land, true)
    body.transform.position = Vector3(x, Terrain:GetAltitude(Vector2(x, z)), z)
    local group = body:AddComponent(Norq.PveBattleUnitGroup)
    local leader = group:Create(team)
    if team == Team.PLAYER then body:AddComponent(Norq.TerrainWarMaskRevealer).radius = SIGHT end
    if swords > 0 then group:CreateUnits(swords, data("units/Swordsman"), 9, 1, 0.5, 1) end
    if archers > 0 then
        group:IncBatch()
        group:CreateUnits(archers, data("weapons/Bow"), 8, 1, reach or 7, 2)
    end
    if cannons then
        group:IncBatch()
        group:CreateUnits(cannons, data("weapons/Gun"), 10, 1, 7, 3)
    end
    group:UpdatePlacements(true)
    Groups:SetColor(leader, COLORS[team])
    if team == Team.PLAYER then self.raised = self.raised + swords + archers + (cannons or 0) end
    self.companies[#self.companies + 1] = { group = group, leader = leader, team = team, stops = {} }
    return group
end

-- A gun on a tower, which turns after our companies.
function Army:arm(tower)
    self.tower, self.gun = tower, Groups:Create(tower.position, Engine.Quaternion.identity, "Gun")
    Norq.TowerGunUnit.Create(self.gun, data("units/Archer"), Vector3(0, 0, 0), tower, 2) -- who aims it
end

function Army:clear()
    self:pick(nil)
    for _, company in ipairs(self.companies) do Object.Destroy(company.group.sceneObject) end
    if self.gun then Groups:Remove(self.gun) end
    self.companies, self.blows, self.gun, self.target, self.raised = {}, {}, nil, nil, 0
end

function Army:isBeaten() return self.raised > 0 and not self:has(Team.PLAYER) end

-- The share of ours who still stand.
function Army:survivors()
    local count = 0
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER then count = count + Groups:CountAliveMembers(company.leader) end
    end
    return count / math.max(self.raised, 1)
end

function Army:has(team)
    for _, company in ipairs(self.companies) do
        if company.team == team then return true end
    end
    return false
end

function Army:pick(company)
    if self.picked then Groups:SetOutline(self.picked.leader, false) end
    self.picked = company
    if company then Groups:SetOutline(company.leader, true) end
    for _, sign in ipairs { self.ring, self.way, self.rest } do sign.sceneObject:SetActive(company ~= nil) end
    if company then self:plan(company) end
end

-- Where the pointer met the ground.
function Army:order(point)
    local at = self.lens:WorldToScreenPoint(point)
    local hit = Groups:PickPlacements(self.lens, at, 0.5, Team.PLAYER)
    if hit.Index == 0 then hit = Groups:Pick(self.lens, at, 0, Team.PLAYER) end -- between its men
    for _, company in ipairs(self.companies) do
        if company.leader.Index == hit.Index then
            self.sounds.click()
            return self:pick(company ~= self.picked and company or nil)
        end
    end
    if not self.picked then return end
    self.sounds.click()
    self.picked.stops = route(self.picked.group.transform.position, point)
    self:march(self.picked)
    self.isSent = true
end

function Army:march(company)
    company.group:AttackMarch(company.stops[1])
    if company == self.picked then self:plan(company) end
end

-- A line from the next stop to the last one.
function Army:plan(company)
    local points = {}
    for i, stop in ipairs(company.stops) do points[i] = Vector2(stop.x, stop.z) end
    self.rest:UpdateLineWithDistancePercent(0)
    self.rest:Setup(points)
    self.rest:UpdateLineWithDistancePercent(1)
end

function Army:goOn(company)
    if not company.stops[1] or away(company.group.transform.position, company.stops[1]) > NEAR then return end
    table.remove(company.stops, 1)
    if company.stops[1] then self:march(company) end
end

-- Scripts own the outcome.
function Army:count(unit)
    if #self.companies == 0 then return end
    local blows = (self.blows[unit.Index] or 0) + 1
    self.blows[unit.Index] = blows
    if blows == BLOWS then Norq.PveBattleUnit.Die(unit) end
end

-- The gun looks only at those who are near, and around when nobody is.
function Army:aim()
    local target, nearest = nil, RANGE
    for _, company in ipairs(self.companies) do
        local distance = away(company.group.transform.position, self.tower.position)
        if company.team == Team.PLAYER and distance < nearest then target, nearest = company.leader, distance end
    end
    if target == self.target then return end
    self.target = target
    if target then Groups:Attack(self.gun, target) else Groups:Idle(self.gun) end
end

function Army:advance()
    local isFight = false
    for i = #self.companies, 1, -1 do
        local company = self.companies[i]
        if Groups:CountAliveMembers(company.leader) == 0 then
            if company == self.picked then self:pick(nil) end
            Object.Destroy(company.group.sceneObject)
            table.remove(self.companies, i)
        elseif company.team == Team.PLAYER then
            self:goOn(company)
            isFight = isFight or Groups:IsInBattle(company.leader)
        end
    end
    if self.gun then self:aim() end
    if isFight ~= self.isFight then
        self.isFight = isFight
        self.sounds.fight(isFight)
    end
    if self.picked then self:show(self.picked.leader) end
end

-- A ring about the picked company, and a line to its next stop.
function Army:show(leader)
    self.ring.position = Groups:GetTranslation(leader) + LIFT
    self.ring.localScale = Vector3(1, 1, 1) * (Groups:GetRadius(leader) + 2.5)
    self.way.positionCount = 0
    if Groups:IsArrive(leader) then return end
    Groups:RenderMarchLine(leader, self.way)
    for i = 0, self.way.positionCount - 1 do self.way:SetPosition(i, self.way:GetPosition(i) + LIFT) end
end

return Army
