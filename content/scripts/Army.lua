-- Companies of both sides. A click picks one of ours, the next sends it there, round all that is in its way, and it fights whoever it meets.
local Groups, Fighter, Terrain, Nav, Team, Object = Norq.Gameplay.UnitGroup, Norq.PveBattleUnit, Norq.Gameplay.Terrain, Norq.Gameplay.Nav, Norq.ArcadeTeam, Engine.Object
local Vector2, Vector3, route, colors, Wall, Drum = Engine.Vector2, Engine.Vector3, require("Roads"), require("Colors"), require("Wall"), require("Drum")

local BLOWS = 5 -- so many fell a man, or a piece of wall
local BEYOND = 6 -- so far behind a wall goes whoever is sent to it
local WIDE = 9 -- so much room has a company beside others
local STEP = 1 -- what differs more in height is other ground
local CALLED = 1.5 -- seconds for which ours glow when somebody sends nobody
local FALLING, FADING = 1.2, 0.3 -- seconds
local NEAR = 4 -- how far from a stop on its way a company sees the next one
local PAUSE = 1 -- seconds between two thoughts of a company that presses on
local SIGHT = 26 -- how far a company of ours sees through fog
local GLADE = 6 -- nothing grows so near to where a company stands
local RANGE = 55 -- of a gun on a tower
local AIM = 5 -- of one on wheels, which turns its barrel only to what is near
local LIFT = Vector3(0, 0.3, 0) -- so that lines don't sink into the ground

local function data(name)
    local archives = Norq.Framework.Archives
    return archives:Get(archives:Load(name), Norq.UnitData)
end

local function height(place) return Terrain:GetAltitude(Vector2(place.x, place.z)) end

local function away(a, b) return ((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) ^ 0.5 end

local Army = { bar = Wall.build, findWall = Wall.find }
Army.__index = Army

function Army.new(map, sounds)
    data("weapons/Bow") -- takes a moment, which would be felt when the first company comes
    local signs = Object.Instantiate(map.land.transform:Find("Orders").sceneObject, map.land.transform).transform
    local self = setmetatable({
        lens = map.lens, land = map.land.transform, sounds = sounds, companies = {}, owners = {}, glades = {}, blows = {}, raised = 0, isFight = false, isHidden = false,
        heard = signs:Find("Drum"), ring = signs:Find("Ring"), way = signs:Find("Way"):GetComponent(Engine.LineRenderer), rest = signs:Find("Rest"):GetComponent(Norq.TerrainMarchLineRenderer),
    }, Army)
    Groups.onAttackEffect:AddListener(function(hit)
        self:count(hit)
        self:strikeBack(self.owners[hit.receiver.Index], self.owners[hit.emitter.Index])
    end)
    return self
end

-- Nobody is in it yet.
function Army:found(team, x, z, turn)
    local body = Engine.SceneObject("Company")
    body.transform:SetParent(self.land, true)
    body.transform:SetPositionAndRotation(Vector3(x, Terrain:GetAltitude(Vector2(x, z)), z), Engine.Quaternion.Euler(0, turn, 0))
    local group = body:AddComponent(Norq.PveBattleUnitGroup)
    local company = { group = group, leader = group:Create(team), team = team, stops = {} }
    self.companies[#self.companies + 1] = company
    return company
end

function Army:enlist(company, count, kind, priority, reach, pause)
    kind = data(kind)
    for _ = 1, count do
        local unit = company.group:CreateUnit(kind, priority, 1, reach, pause)
        self.owners[unit.Index], self.blows[unit.Index] = company, 0
        company.last = unit
    end
    if company.team == Team.PLAYER then self.raised = self.raised + count end
end

-- Swords in front, archers behind them, who shoot that far and look three times as far, then cannons and their drummer. Gives the group back, for orders.
function Army:raise(team, x, z, swords, archers, reach, cannons)
    local company = self:found(team, x, z, 0)
    local group = company.group
    self:clearGround(group.transform.position)
    if team == Team.PLAYER then group.sceneObject:AddComponent(Norq.TerrainWarMaskRevealer).radius = SIGHT end
    self:enlist(company, swords, "units/Swordsman", 9, 1, 0.5)
    group:IncBatch()
    self:enlist(company, archers, "weapons/Bow", 9, reach or 7, 2)
    if cannons then
        self.drum, company.hasGuns = company, true
        group:IncBatch()
        self:enlist(company, cannons, "weapons/Gun", 9, AIM, 3)
        self:enlist(company, 1, "units/Drummer", 9, AIM, 1)
        Norq.BuffEffectSystem.TryCreate("buffs/Beat", company.last)
    end
    group:UpdatePlacements(true)
    self:dress(company)
    return group
end

function Army:clearGround(place) self.glades[#self.glades + 1] = Terrain:CreateObstacle(place, GLADE) end

function Army:dress(company) Groups:SetColor(company.leader, colors[company.team]) end

-- A gun on a tower, which turns after our companies.
function Army:arm(tower)
    self.tower, self.gun = tower, Groups:Create(tower.position, Engine.Quaternion.identity, "Gun")
    Norq.TowerGunUnit.Create(self.gun, data("units/Archer"), Vector3(0, 0, 0), tower, 2) -- who aims it
end

local function disband(company)
    if company.obstacle then Nav:RemoveObstacle(company.obstacle) end
    Object.Destroy(company.group.sceneObject)
    company.isGone = true
end

function Army:clear()
    self:pick(nil)
    for _, company in ipairs(self.companies) do disband(company) end
    if self.gun then Groups:Remove(self.gun) end
    for _, glade in ipairs(self.glades) do Terrain:RemoveObstacle(glade) end
    self.companies, self.owners, self.glades, self.blows, self.gun, self.target, self.drum, self.isSent, self.raised = {}, {}, {}, {}, nil, nil, nil, false, 0
end

function Army:isBeaten() return self.raised > 0 and not self:has(Team.PLAYER) end

-- So many of ours still stand.
function Army:survivors()
    local count = 0
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER then count = count + Groups:CountAliveMembers(company.leader) end
    end
    return count
end

-- That of its companies which was raised before the others.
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
    for _, sign in ipairs { self.ring, self.way, self.rest } do sign.sceneObject:SetActive(company ~= nil) end
    if company then self:plan(company) end
end

-- Ours glow while one of them is to be picked.
function Army:glow(isOn)
    self.isGlowing = isOn
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER and company ~= self.picked then Groups:SetOutline(company.leader, isOn) end
    end
end

-- Nobody sees them while others need their ground.
function Army:hide(isHidden)
    if isHidden == self.isHidden then return end
    self.isHidden = isHidden
    for _, company in ipairs(self.companies) do Groups:SequenceFade(company.leader, isHidden and 1 or 0, isHidden and 0 or 1, FADING) end
    for _, sign in ipairs { self.ring, self.way, self.rest } do sign.sceneObject:SetActive(self.picked ~= nil and not isHidden) end
end

-- That of ours which stands there, on the screen.
function Army:find(point)
    local at = self.lens:WorldToScreenPoint(point)
    local hit = Groups:PickPlacements(self.lens, at, 0.5, Team.PLAYER)
    if hit.Index == 0 then hit = Groups:Pick(self.lens, at, 0, Team.PLAYER) end -- between its men
    for _, company in ipairs(self.companies) do
        if company.leader.Index == hit.Index then return company end
    end
end

-- For a moment.
function Army:call()
    if self.isGlowing then return end
    self.called = CALLED
    self:glow(true)
end

-- Where the pointer met the ground. A pin is a goal, whoever stands below it.
function Army:order(point, isPin)
    local company = not isPin and self:find(point)
    if company then
        self.sounds.click()
        return self:pick(company)
    end
    if not self.picked then return self:call() end
    self.sounds.click()
    self:send(self.picked, point)
end

function Army:send(company, point)
    local wall = self:findWall(point, point + Vector3(0, 0, 0.1))
    if wall then point = wall.group.transform.position + wall.group.transform.forward * BEYOND end
    company.stops = route(company.group.transform.position, point)
    self:clearGround(company.stops[#company.stops])
    self:march(company)
    self.isSent = true
end

-- All of ours who don't fight go there, and stand round it side by side.
function Army:sendAll(point)
    local free = {}
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER and not Groups:IsInBattle(company.leader) then free[#free + 1] = company end
    end
    local count = #free
    local reach = count > 1 and WIDE / 2 / math.sin(math.pi / count) or 0
    for i = 1, count do
        local angle = 2 * math.pi * i / count
        local place = point + Vector3(reach * math.sin(angle), 0, reach * math.cos(angle))
        if math.abs(height(place) - height(point)) > STEP then place = point end -- not below a cliff
        table.sort(free, function(a, b) return away(a.group.transform.position, place) > away(b.group.transform.position, place) end)
        self:send(table.remove(free), place) -- who is nearest
    end
end

-- Whoever must go through a wall breaks it first.
function Army:march(company)
    local stop = company.stops[1]
    company.foe = nil
    company.wall = self:findWall(company.group.transform.position, stop)
    if company.wall then company.group:Attack(company.wall.leader) else company.group:AttackMarch(stop) end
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
    local group, stop = company.group, company.stops[1]
    if stop and company.wall and company.wall.isGone then return self:march(company) end
    if not stop then
        if Groups:IsArrive(company.leader) and not group:IsIdle() and not company.foe then group:Idle() end -- only then it minds who shoots at it
    elseif away(group.transform.position, stop) < NEAR then
        table.remove(company.stops, 1)
        if company.stops[1] then self:march(company) end
    elseif group:IsIdle() then self:march(company) end -- a fight came between
    if group:IsIdle() then company.foe = nil end
end

-- They come for ours after so many seconds, and go from the nearest company to the next until one side has fallen.
function Army:press(group, delay)
    for _, company in ipairs(self.companies) do
        if company.group == group then company.delay = delay end
    end
end

function Army:pressOn(company)
    local group, leader = company.group, company.leader
    local isStuck = not group:IsIdle() and Groups:IsArrive(leader) and not Groups:IsInBattle(leader) -- no straight way leads to that foe
    company.delay = company.delay - Engine.Time.deltaTime
    if company.delay > 0 or not group:IsIdle() and not isStuck then return end
    company.delay = PAUSE
    local at, nearest, foe = group.transform.position, math.huge, nil
    for _, other in ipairs(self.companies) do
        local distance = other.team == Team.PLAYER and not other.falling and away(other.group.transform.position, at) or math.huge
        if distance < nearest then nearest, foe = distance, other end
    end
    if not foe then return end
    if isStuck then group:AttackMarch(route(at, foe.group.transform.position)[1]) else group:Attack(foe.leader) end
end

-- Ours turn on whoever hits them on their way, unless they are at a wall.
function Army:strikeBack(company, foe)
    if not company or not foe or company.team ~= Team.PLAYER or company.foe or company.wall then return end
    company.foe = foe
    company.group:Attack(foe.leader)
end

-- Scripts own the outcome.
function Army:count(hit)
    local unit, company, other = hit.receiver, self.owners[hit.receiver.Index], self.owners[hit.emitter.Index]
    if not company or self.isResting or self.drum and self.drum.last.Index == hit.emitter.Index then return end -- drumming hurts nobody
    local before = self.blows[unit.Index]
    local blows = before + (company.obstacle and Wall.weigh(other) or Drum.weigh(company))
    self.blows[unit.Index] = blows
    if before < BLOWS and blows >= BLOWS then Fighter.Die(unit) end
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
            company.falling = (company.falling or FALLING) - Engine.Time.deltaTime
            if company.falling < 0 then
                disband(company)
                table.remove(self.companies, i)
            end
        elseif company.team == Team.PLAYER then
            self:goOn(company)
            isFight = isFight or Groups:IsInBattle(company.leader)
        elseif company.delay then self:pressOn(company)
        end
    end
    if self.gun then self:aim() end
    Drum.beat(self)
    if self.color ~= colors[Team.PLAYER] then
        self.color = colors[Team.PLAYER]
        for _, company in ipairs(self.companies) do self:dress(company) end
    end
    if self.called then
        self.called = self.called - Engine.Time.deltaTime
        if self.called < 0 then
            self:glow(false)
            self.called = nil
        end
    end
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
