-- An interactive demo in which two armies of tin soldiers fight. This script counts the hits and sets the health of each
-- company, whose soldiers then die automatically.
local Groups, Team = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam
local Vector3, Quaternion = Engine.Vector3, Engine.Quaternion
local colors, load, away = require("Colors"), require("Load"), require("Ground").away
local random, max = math.random, math.max

-- The battlefield's centre; the direction in which the player's army marches, in degrees; the initial distance between
-- the armies.
local X, Z, TURN, APART = 143, 197, 75, 19
local COMPANIES, SOLDIERS = 6, 36 -- companies per army, and soldiers per company
local FRONT, FILE = 3, 7.3 -- companies side by side, and the distance between them
local PACE, GAP = 3, 0.6 -- marching speed in units per second; distance between front ranks in a fight
local DAMAGE = 0.13 -- average fraction of a soldier's health that a hit takes

local SIDES = {
    { name = "TEAL", team = Team.PLAYER, turn = TURN },
    { name = "CORAL", team = Team.ENEMY, turn = TURN + 180 },
}

local Battle = {}
Battle.__index = Battle

function Battle.new(map)
    local self = setmetatable({ companies = {}, byLeader = {} }, Battle)
    self.caption = Engine.SceneObject.Find("Caption"):GetComponent(Engine.CanvasGroup)
    self.soldier = load("units/Swordsman", Norq.UnitData)
    Groups.onAttackEffect:AddListener(function(hit) self:count(hit) end)
    map:tool("BATTLE", {
        view = { X, Z - 1, 3, 0.5 }, isOnField = true,
        click = function() self:deploy() end,
        choose = function(isChosen)
            if isChosen then self:deploy() else self:clear() end
        end,
    })
    return self
end

function Battle:deploy()
    self:clear()
    for _, side in ipairs(SIDES) do
        local facing = Quaternion.Euler(0, side.turn, 0)
        for i = 1, COMPANIES do
            local file, rank = (i - 1) % FRONT, (i - 1) // FRONT
            local place = Vector3((file - (FRONT - 1) / 2) * FILE, 0, -APART / 2 - rank * FILE)
            local leader = Groups:Create(Vector3(X, 0, Z) + facing * place, facing, side.name .. i)
            for _ = 1, SOLDIERS do Norq.SoldierUnit.Create(leader, self.soldier, colors[side.team], false) end
            Groups:UpdatePlacementsToSquare(leader, true)
            -- Companies in the rear wait until the one in front of them is beaten.
            local ahead = rank > 0 and self.companies[#self.companies + 1 - FRONT] or nil
            local company = { leader = leader, side = side, ahead = ahead, health = 1, luck = 0.85 + 0.3 * random() }
            self.companies[#self.companies + 1] = company
            self.byLeader[leader.Index] = company
        end
    end
    self.isOver = false
end

function Battle:clear()
    Tweener.cancel(self.caption.sceneObject)
    for _, company in ipairs(self.companies) do Groups:Remove(company.leader) end
    self.companies, self.byLeader = {}, {}
    self.caption.alpha = 0
end

function Battle:count(hit)
    local emitter, receiver = self.byLeader[hit.emitter.Index], self.byLeader[hit.receiver.Index]
    if not emitter or not receiver then return end
    receiver.health = max(receiver.health - DAMAGE * emitter.luck / SOLDIERS, 0)
    Groups:SetHealthRatio(receiver.leader, receiver.health)
end

local function distance(a, b) return away(Groups:GetTranslation(a.leader), Groups:GetTranslation(b.leader)) end

-- Returns the nearest enemy company that isn't beaten.
function Battle:findEnemy(company)
    local enemy, nearest
    for _, other in ipairs(self.companies) do
        if other.side ~= company.side and other.health > 0 then
            local remaining = distance(company, other)
            if not nearest or remaining < nearest then enemy, nearest = other, remaining end
        end
    end
    return enemy
end

-- Lets a company march up to its enemy's front rank. Once there, the company attacks.
function Battle:approach(company)
    local enemy, leader = company.enemy, company.leader
    local apart = distance(company, enemy)
    local remaining = apart - Groups:GetRadius(leader) - Groups:GetRadius(enemy.leader) - GAP
    if remaining <= 0.5 then
        company.isFighting = true
        return Groups:Attack(leader, enemy.leader)
    end
    if enemy.enemy == company then remaining = remaining / 2 end -- companies that approach each other meet halfway
    local from, to = Groups:GetTranslation(leader), Groups:GetTranslation(enemy.leader)
    local goal = from + (to - from) * (remaining / apart)
    Groups:March(leader, remaining / PACE, Vector3(goal.x, 0, goal.z), false)
end

function Battle:advance()
    if #self.companies == 0 or self.isOver then return end
    for _, company in ipairs(self.companies) do
        if company.health > 0 and not (company.ahead and company.ahead.health > 0) then
            if company.enemy and company.enemy.health == 0 then company.enemy, company.isFighting = nil, false end
            if not company.enemy then
                company.enemy = self:findEnemy(company)
                if not company.enemy then return self:finish(company.side) end
                Groups:Idle(company.leader)
            elseif not company.isFighting and Groups:IsArrive(company.leader) then
                self:approach(company)
            end
        end
    end
end

function Battle:finish(side)
    self.isOver = true
    for _, company in ipairs(self.companies) do
        if company.health > 0 then Groups:Idle(company.leader) end
    end
    self.caption:GetComponentInChildren(Norq.LocalizationText):Bind(side.name .. "_WINS")
    Tweener.alphaCanvas(self.caption, 1, 0.3):setDelay(1.5) -- waits until the last soldiers have died
end

return Battle
