-- The companies of the story. A click picks one of ours, the next sends it there, and it fights whoever is near its way. Others guard what they hold.
local Groups, Team, Vector2, Vector3, Color = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam, Engine.Vector2, Engine.Vector3, Engine.Color

local BLOWS = 5 -- so many fell a man
local LIFT = Vector3(0, 0.3, 0) -- so that lines don't sink into the ground
local COLORS = { [Team.PLAYER] = Color(0.184, 0.651, 0.627, 1), [Team.ENEMY] = Color(0.894, 0.404, 0.29, 1) }

local function data(name)
    local archives = Norq.Framework.Archives
    return archives:Get(archives:Load("units/" .. name), Norq.UnitData)
end

local Army = {}
Army.__index = Army

function Army.new(map, sounds)
    local signs = map.land.transform:Find("Orders")
    local self = setmetatable({ lens = map.lens, land = map.land.transform, sounds = sounds, ring = signs:Find("Ring"), way = signs:Find("Way"):GetComponent(Engine.LineRenderer), companies = {}, blows = {} }, Army)
    Groups.onAttackEffect:AddListener(function(hit) self:count(hit.receiver) end)
    return self
end

-- Swords in front, archers behind them. The group is back, to be given orders.
function Army:raise(team, x, z, swords, archers)
    local body = Engine.SceneObject("Company")
    body.transform:SetParent(self.land, true)
    body.transform.position = Vector3(x, Norq.Gameplay.Terrain:GetAltitude(Vector2(x, z)), z)
    local group = body:AddComponent(Norq.PveBattleUnitGroup)
    local leader = group:Create(team)
    if swords > 0 then group:CreateUnits(swords, data("Swordsman"), 9, 1, 0.5, 1) end
    if archers > 0 then
        group:IncBatch()
        group:CreateUnits(archers, data("Archer"), 8, 1, 7, 2)
    end
    group:UpdatePlacements(true)
    Groups:SetColor(leader, COLORS[team])
    self.companies[#self.companies + 1] = { group = group, leader = leader, team = team }
    return group
end

function Army:clear()
    self:pick(nil)
    for _, company in ipairs(self.companies) do Engine.Object.Destroy(company.group.sceneObject) end
    self.companies, self.blows = {}, {}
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
    self.ring.sceneObject:SetActive(company ~= nil)
    self.way.sceneObject:SetActive(company ~= nil)
end

-- Where the pointer met the ground.
function Army:order(point)
    local hit = Groups:PickPlacements(self.lens, self.lens:WorldToScreenPoint(point), 0.5, Team.PLAYER)
    for _, company in ipairs(self.companies) do
        if company.leader.Index == hit.Index then
            self.sounds.click()
            return self:pick(company ~= self.picked and company or nil)
        end
    end
    if not self.picked then return end
    self.sounds.click()
    self.picked.group:AttackMarch(point)
    self.isSent = true
end

-- Scripts own the outcome.
function Army:count(unit)
    if #self.companies == 0 then return end
    local blows = (self.blows[unit.Index] or 0) + 1
    self.blows[unit.Index] = blows
    if blows == BLOWS then Norq.PveBattleUnit.Die(unit) end
end

function Army:advance()
    local isFight = false
    for i = #self.companies, 1, -1 do
        local company = self.companies[i]
        if Groups:CountAliveMembers(company.leader) == 0 then
            if company == self.picked then self:pick(nil) end
            Engine.Object.Destroy(company.group.sceneObject)
            table.remove(self.companies, i)
        elseif company.team == Team.PLAYER then
            isFight = isFight or Groups:IsInBattle(company.leader)
        end
    end
    self.sounds.fight(isFight)
    if self.picked then self:show(self.picked.leader) end
end

-- A ring about the picked company, and a line to where it goes.
function Army:show(leader)
    self.ring.position = Groups:GetTranslation(leader) + LIFT
    self.ring.localScale = Vector3(1, 1, 1) * (Groups:GetRadius(leader) + 2.5)
    self.way.positionCount = 0
    if Groups:IsArrive(leader) then return end
    Groups:RenderMarchLine(leader, self.way)
    for i = 0, self.way.positionCount - 1 do self.way:SetPosition(i, self.way:GetPosition(i) + LIFT) end
end

return Army
