-- An interactive demo with a shooting range. Buttons fire corks, a lamp's beam, paper rockets and a firefly at a row of
-- tin soldiers, and a card counts the hits.
local Groups, Fighter, Play = Norq.Gameplay.UnitGroup, Norq.PveBattleUnit, Norq.Unit.Play
local Team, UI = Norq.ArcadeTeam, Engine.UI
local Vector3, Quaternion = Engine.Vector3, Engine.Quaternion
local Time = Engine.Time
local colors, load = require("Colors"), require("Load")

local X, Z = 142, 193 -- the range's centre
local AWAY, LANE, GAP = 18, 2.6, 1.5 -- distance from the guns to the soldiers, between guns, and between soldiers
local GUNS, ROW = { "Gun", "Lamp", "Rockets", "Firefly" }, 6
-- Index of the attack animation; pause after an automatic attack, in seconds. The pause is very long, so that guns
-- don't continue to fire automatically.
local ATTACK, NEVER = 2, 1e9
local ENOUGH = 4 -- hits that kill a soldier
-- Seconds until a dead soldier is replaced; also used as the time in which all guns fire once.
local PAUSE = 2.5

local Range = {}
Range.__index = Range

function Range.new(map)
    local card = map.tools.transform:Find("Range")
    local self = setmetatable({ card = card, guns = {}, row = {} }, Range)
    self.count = card:Find("Hits"):GetComponent(Text.RichTextUI)
    for i, name in ipairs(GUNS) do
        card:Find(name):GetComponent(UI.Button).onClick:AddListener(function() self:fire(i) end)
    end
    self.all = card:Find("All"):GetComponent(UI.Toggle)
    self.shields = card:Find("Shields"):GetComponent(UI.Toggle)
    self.shields.onValueChanged:AddListener(function(isOn)
        for _, target in pairs(self.row) do Groups:SetShield(target.leader, isOn) end
    end)
    Groups.onAttackEffect:AddListener(function(hit) self:hit(hit.receiver) end)
    card.sceneObject:SetActive(false)
    map:tool("RANGE", { view = { X, Z + 4, 2 }, isOnField = true, choose = function(isChosen)
        card.sceneObject:SetActive(isChosen)
        self:clear()
        if isChosen then self:build() end
    end })
    return self
end

function Range:place(team, kind, x, z, reach)
    local turn = Quaternion.Euler(0, team == Team.PLAYER and 90 or -90, 0)
    local leader = Groups:Create(Vector3(x, 0, z), turn, kind)
    local unit = Fighter.Create(leader, team, load(kind, Norq.UnitData), colors[team])
    Fighter.InitAttackData(unit, reach, NEVER)
    return { leader = leader, unit = unit, hits = 0 }
end

function Range:stand(i)
    local z = Z + (i - (ROW + 1) / 2) * GAP
    local target = self:place(Team.ENEMY, "units/Swordsman", X + AWAY / 2, z, 0)
    Groups:SetShield(target.leader, self.shields.isOn)
    self.row[i] = target
end

function Range:build()
    for i, name in ipairs(GUNS) do
        local z = Z + ((#GUNS + 1) / 2 - i) * LANE
        local gun = self:place(Team.PLAYER, "weapons/" .. name, X - AWAY / 2, z, AWAY + 4)
        Fighter.Stun(gun.unit, true) -- otherwise the gun would fire immediately
        self.guns[i] = gun
    end
    for i = 1, ROW do self:stand(i) end
    self.hits, self.next, self.wait = 0, 1, 0
    self.count.text = "0"
end

function Range:clear()
    for _, list in ipairs { self.guns, self.row } do
        for i, one in pairs(list) do
            Groups:Remove(one.leader)
            list[i] = nil
        end
    end
    self.all.isOn = false
end

-- Fires a gun: the first time by ending its stun, later by playing its attack animation.
function Range:fire(i)
    local gun = self.guns[i]
    if gun.isAwake then Play(gun.unit, ATTACK) else Fighter.Stun(gun.unit, false) end
    gun.isAwake = true
end

function Range:hit(unit)
    for _, target in pairs(self.row) do
        if target.unit.Index == unit.Index then
            self.hits, target.hits = self.hits + 1, target.hits + 1
            self.count.text = tostring(self.hits)
            if target.hits == ENOUGH then
                Fighter.Die(unit)
                target.left = PAUSE
            end
            return
        end
    end
end

function Range:advance()
    if #self.guns == 0 then return end
    for i = 1, ROW do
        local target = self.row[i]
        if target.left then
            target.left = target.left - Time.deltaTime
            if target.left < 0 then
                Groups:Remove(target.leader)
                self:stand(i)
            end
        end
    end
    if not self.all.isOn then return end
    self.wait = self.wait - Time.deltaTime
    if self.wait > 0 then return end
    self:fire(self.next)
    self.next, self.wait = self.next % #GUNS + 1, PAUSE / #GUNS
end

return Range
