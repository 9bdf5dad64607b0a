-- The companies of both teams. A click selects one of the player's companies, and a click on the ground sends it there.
local Groups = Norq.Gameplay.UnitGroup
local Terrain = Norq.Gameplay.Terrain
local Team = Norq.ArcadeTeam
local Object, Time = Engine.Object, Engine.Time
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3
local Drum, Fight, Ground, Wall = require("Drum"), require("Fight"), require("Ground"), require("Wall")
local colors, load, route = require("Colors"), require("Load"), require("Roads")
local away = Ground.away

local BEYOND = 6 -- if a wall is clicked, the company's destination is this far behind it
local WIDE = 9 -- distance between companies that stand side by side
local STEP = 1 -- larger differences in height mean a cliff between two places
local CALLED = 1.5 -- seconds for which `call` outlines the player's companies
local DYING, FADING = 1.2, 0.3 -- seconds until a dead company is removed, and for companies to fade out or in
local NEAR = 6 -- distance at which a stop of a march counts as reached, because other units may push a company aside
local SIGHT = 26 -- how far the player's companies see through fog
local GLADE = 6 -- radius around a company's start and its destinations in which trees are hidden
local RANGE = 55 -- range of a gun on a tower
local AIM = 5 -- range of cannons on wheels
local LIFT = Vector3(0, 0.3, 0) -- height of lines and rings above the ground, so that they don't sink into it

local Army = { buildWall = Wall.build, findWall = Wall.find }
Army.__index = Army

function Army.new(map, sounds)
    load("weapons/Bow") -- loaded now, because it would cause a visible delay when the first company appears
    local land = map.land.transform
    local signs = Object.Instantiate(land:Find("Orders").sceneObject, land).transform
    local self = setmetatable({ lens = map.lens, land = land, sounds = sounds }, Army)
    self.isFight, self.isHidden = false, false
    self.drumRing = signs:Find("Drum")
    self.ring = signs:Find("Ring")
    self.marchLine = signs:Find("Way"):GetComponent(Engine.LineRenderer)
    self.routeLine = signs:Find("Rest"):GetComponent(Norq.TerrainMarchLineRenderer)
    self:begin()
    Groups.onAttackEffect:AddListener(function(hit) Fight.count(self, hit) end)
    return self
end

function Army:begin()
    self.companies = {} -- in the order in which they were created
    self.owners, self.hits = {}, {} -- by a unit's index: its company, and the damage that it has taken
    self.raised = 0 -- number of the player's units that were created so far
    self.isSent = false -- whether a company was sent somewhere
    self.isGlowing, self.called = false, nil
    self.goal = nil -- where the player's companies were sent together; nil after other orders
    self.drum = nil -- the company that has the drummer
    self.gun, self.target = nil, nil -- the tower's gun, and the group at which it aims
end

function Army:clear()
    self:pick(nil)
    self:sound(false)
    for _, company in ipairs(self.companies) do self:disband(company) end
    if self.gun then Groups:Remove(self.gun) end
    self:begin()
end

-- Creates an empty company.
function Army:found(team, x, z, turn)
    local body = Engine.SceneObject("Company")
    body.transform:SetParent(self.land, true)
    body.transform:SetPositionAndRotation(Ground.at(x, z), Engine.Quaternion.Euler(0, turn, 0))
    local group = body:AddComponent(Norq.PveBattleUnitGroup)
    local company = { group = group, leader = group:Create(team), team = team, stops = {} }
    -- Seconds until the company no longer counts as fighting, and until it may close gaps left by dead units.
    company.fightTime, company.closing = 0, 0
    company.glades = {} -- areas without trees, which last as long as the company
    self.companies[#self.companies + 1] = company
    return company
end

function Army:disband(company)
    if company.obstacle then Norq.Gameplay.Nav:RemoveObstacle(company.obstacle) end
    for _, glade in ipairs(company.glades) do Terrain:RemoveObstacle(glade) end
    Object.Destroy(company.group.sceneObject)
    company.isGone = true
end

function Army:enlist(company, count, kind, priority, reach, pause)
    kind = load(kind, Norq.UnitData)
    for _ = 1, count do self:enroll(company, company.group:CreateUnit(kind, priority, 1, reach, pause)) end
    if company.team == Team.PLAYER then self.raised = self.raised + count end
end

-- Stores which company a unit belongs to, so that hits on the unit are counted.
function Army:enroll(company, unit)
    self.owners[unit.Index] = company
    self.hits[unit.Index] = 0
    company.last = unit
end

-- Creates a company and returns its group, for orders. `reach` is the archers' range. The company notices enemies at
-- least three times as far away.
function Army:raise(team, x, z, swords, archers, reach, cannons)
    local company = self:found(team, x, z, 0)
    local group = company.group
    self:clearGround(company, group.transform.position)
    if team == Team.PLAYER then group.sceneObject:AddComponent(Norq.TerrainWarMaskRevealer).radius = SIGHT end
    self:enlist(company, swords, "units/Swordsman", 9, 1, 0.5)
    group:IncBatch() -- the archers stand behind the swordsmen
    self:enlist(company, archers, "weapons/Bow", 9, reach or 7, 2)
    if cannons then
        self.drum, company.hasGuns = company, true
        group:IncBatch()
        self:enlist(company, cannons, "weapons/Gun", 9, AIM, 3)
        self:enlist(company, 1, "units/Drummer", 9, AIM, 1)
        Norq.BuffEffectSystem.TryCreate("buffs/Beat", company.last)
    end
    group:UpdatePlacements(true)
    self:setColor(company)
    -- If the player's companies were sent to a place together, a new company follows them there.
    if team == Team.PLAYER and self.goal then self:send(company, self.goal) end
    return group
end

function Army:clearGround(company, place)
    company.glades[#company.glades + 1] = Terrain:CreateObstacle(place, GLADE)
end

function Army:setColor(company) Groups:SetColor(company.leader, colors[company.team]) end

-- Puts a gun on a tower. The gun aims at the player's companies.
function Army:arm(tower)
    self.tower, self.gun = tower, Groups:Create(tower.position, Engine.Quaternion.identity, "Gun")
    Norq.TowerGunUnit.Create(self.gun, load("units/Archer", Norq.UnitData), Vector3(0, 0, 0), tower, 2) -- the unit that aims
end

function Army:isBeaten() return self.raised > 0 and not self:has(Team.PLAYER) end

-- Returns how many of the player's units are alive.
function Army:survivors()
    local count = 0
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER then count = count + Groups:CountAliveMembers(company.leader) end
    end
    return count
end

-- Returns a team's oldest company, or nil if it has none. Pieces of walls are companies, too, but don't count.
function Army:first(team)
    for _, company in ipairs(self.companies) do
        if company.team == team and not company.obstacle then return company end
    end
end

function Army:has(team) return self:first(team) ~= nil end

function Army:pick(company)
    if self.picked then Groups:SetOutline(self.picked.leader, false) end
    self.picked = company
    if company then Groups:SetOutline(company.leader, true) end
    self:showSigns()
    if company then self:plan(company) end
end

function Army:showSigns()
    local isShown = self.picked ~= nil and not self.isHidden
    for _, sign in ipairs { self.ring, self.marchLine, self.routeLine } do sign.sceneObject:SetActive(isShown) end
end

-- Starts or stops outlining the player's companies, to show that one of them should be selected.
function Army:glow(isOn)
    self.isGlowing = isOn
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER and company ~= self.picked then Groups:SetOutline(company.leader, isOn) end
    end
end

-- Outlines the player's companies for a moment.
function Army:call()
    if self.isGlowing then return end
    self.called = CALLED
    self:glow(true)
end

-- Fades all companies out or in. They are hidden while an interactive demo needs the ground on which they stand.
function Army:hide(isHidden)
    if isHidden == self.isHidden then return end
    self.isHidden = isHidden
    local from, to = isHidden and 1 or 0, isHidden and 0 or 1
    for _, company in ipairs(self.companies) do Groups:SequenceFade(company.leader, from, to, FADING) end
    self:showSigns()
end

-- Returns which of the player's companies was clicked, or nil. `point` is the clicked position on the ground.
function Army:find(point)
    local at = self.lens:WorldToScreenPoint(point)
    local hit = Groups:PickPlacements(self.lens, at, 0.5, Team.PLAYER)
    -- If no unit is at the point, finds the company around it: the player may have clicked between two units.
    if hit.Index == 0 then hit = Groups:Pick(self.lens, at, 0, Team.PLAYER) end
    for _, company in ipairs(self.companies) do
        if company.leader.Index == hit.Index then return company end
    end
end

-- Handles a click on the ground or on the pin, which marks the next goal. A click on the pin never selects a company,
-- even if one stands there.
function Army:order(point, isPin)
    local company = not isPin and self:find(point)
    if company then
        self.sounds.click()
        return self:pick(company)
    end
    if not self.picked then return self:call() end
    self.sounds.click()
    self.goal = nil -- from now on, each company has its own destination
    self:send(self.picked, point)
end

function Army:send(company, point)
    local wall = self:findWall(point, point + Vector3(0, 0, 0.1))
    if wall then
        local body = wall.group.transform
        point = body.position + body.forward * BEYOND
    end
    -- A march can only be a retreat if the company is sent alone, and the player hasn't clicked a wall.
    company.isRetreating = not (wall or self.goal) and Fight.isRetreat(self, company, point)
    company.stops = route(company.group.transform.position, point)
    self:clearGround(company, company.stops[#company.stops])
    self:march(company)
    self.isSent = true
end

-- Sends all the player's companies that aren't fighting to a point, usually in a circle around it.
function Army:sendAll(point)
    self.goal = point
    local free = {}
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER and not Fight.isOn(company) then free[#free + 1] = company end
    end
    local count = #free
    local reach = count > 1 and WIDE / 2 / math.sin(math.pi / count) or 0
    for i = 1, count do
        local angle = 2 * math.pi * i / count
        local place = point + Vector3(reach * math.sin(angle), 0, reach * math.cos(angle))
        if Ground.step(place, point) > STEP then place = point end -- a cliff separates the two places
        local function distance(company) return away(company.group.transform.position, place) end
        table.sort(free, function(a, b) return distance(a) > distance(b) end)
        self:send(table.remove(free), place) -- the nearest company
    end
end

-- Sends a company to its next stop. If a wall is in the way, the company attacks it first. A retreating company doesn't
-- attack.
function Army:march(company)
    local group, stop = company.group, company.stops[1]
    company.enemy = nil -- forgets the enemy that the company attacked before
    company.wall = not company.isRetreating and self:findWall(group.transform.position, stop)
    if company.wall then group:Attack(company.wall.leader)
    elseif company.isRetreating then group:March(stop)
    else group:AttackMarch(stop) end
    if company == self.picked then self:plan(company) end
end

-- Shows a line along a company's remaining stops.
function Army:plan(company)
    local points = {}
    for i, stop in ipairs(company.stops) do points[i] = Vector2(stop.x, stop.z) end
    self.routeLine:UpdateLineWithDistancePercent(0)
    self.routeLine:Setup(points)
    self.routeLine:UpdateLineWithDistancePercent(1)
end

function Army:continueMarch(company)
    local group, wall, stop = company.group, company.wall, company.stops[1]
    if not stop then return self:stay(company) end
    if wall and wall.isGone then return self:march(company) end
    if away(group.transform.position, stop) < NEAR then
        table.remove(company.stops, 1)
        if company.stops[1] then self:march(company) end
    elseif group:IsIdle() then -- a fight has interrupted the march, or a retreat has ended
        company.isRetreating = false
        self:march(company)
    end
end

-- Makes a company idle once it has arrived, so that it reacts to attackers. If it is idle already, it helps others that
-- fight nearby.
function Army:stay(company)
    company.isRetreating = false
    if Fight.isOn(company) or not Groups:IsArrive(company.leader) then return end
    company.enemy, company.wall = nil, nil
    if company.group:IsIdle() then Fight.help(self, company) else company.group:Idle() end
end

-- Makes a company attack the player's companies after a delay in seconds.
function Army:press(group, delay)
    for _, company in ipairs(self.companies) do
        if company.group == group then company.delay = delay end
    end
end

-- Aims the tower's gun at the player's nearest company in range. Without a target, the gun looks around.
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

-- Pauses the battle while the player looks at something else: companies get no orders, and hits do no damage.
function Army:pause(isResting)
    self.isResting = isResting
    if isResting then self:sound(false) end
end

function Army:sound(isFight)
    if isFight ~= self.isFight then self.sounds.fight(isFight) end
    self.isFight = isFight
end

function Army:advance()
    local isFight = false
    for i = #self.companies, 1, -1 do
        local company = self.companies[i]
        local count = Groups:CountAliveMembers(company.leader)
        if count == 0 then
            self:die(company, i)
        else
            Fight.advance(company, count)
            if company.team == Team.PLAYER then
                self:continueMarch(company)
                isFight = isFight or Fight.isOn(company)
            elseif company.delay then Fight.press(self, company) end
        end
    end
    self:sound(isFight)
    if self.gun then self:aim() end
    Drum.beat(self)
    self:paint()
    if self.picked then self:show(self.picked.leader) end
end

-- Removes a company, a moment after its last unit has died.
function Army:die(company, i)
    if company == self.picked then self:pick(nil) end
    company.fightTime = 0 -- so that idle companies nearby don't attack the dead one
    company.dying = (company.dying or DYING) - Time.deltaTime
    if company.dying > 0 then return end
    self:disband(company)
    table.remove(self.companies, i)
end

-- Updates the companies' colours if the player has chosen another colour. Removes the outlines that `call` has added,
-- once their time is over.
function Army:paint()
    if self.color ~= colors[Team.PLAYER] then
        self.color = colors[Team.PLAYER]
        for _, company in ipairs(self.companies) do self:setColor(company) end
    end
    if not self.called then return end
    self.called = self.called - Time.deltaTime
    if self.called > 0 then return end
    self:glow(false)
    self.called = nil
end

-- Shows a ring around the selected company, and a line to its next stop.
function Army:show(leader)
    self.ring.position = Groups:GetTranslation(leader) + LIFT
    self.ring.localScale = Vector3(1, 1, 1) * (Groups:GetRadius(leader) + 2.5)
    local line = self.marchLine
    line.positionCount = 0
    if Groups:IsArrive(leader) then return end
    Groups:RenderMarchLine(leader, line)
    for i = 0, line.positionCount - 1 do line:SetPosition(i, line:GetPosition(i) + LIFT) end
end

return Army
