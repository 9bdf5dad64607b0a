-- Companies of both sides. A click picks one of ours, the next sends it there, round all that is in its way, and it
-- fights whoever it meets.
local Groups = Norq.Gameplay.UnitGroup
local Terrain = Norq.Gameplay.Terrain
local Team = Norq.ArcadeTeam
local Object, Time = Engine.Object, Engine.Time
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3
local Drum, Fight, Ground, Wall = require("Drum"), require("Fight"), require("Ground"), require("Wall")
local colors, load, route = require("Colors"), require("Load"), require("Roads")
local away = Ground.away

local BEYOND = 6 -- so far behind a wall goes whoever is sent to it
local WIDE = 9 -- so much room has a company beside others
local STEP = 1 -- what differs more in height is other ground
local CALLED = 1.5 -- seconds for which ours glow when somebody sends nobody
local FALLING, FADING = 1.2, 0.3 -- seconds
local NEAR = 6 -- how far from a stop on its way a company sees the next one, also when others push it aside
local SIGHT = 26 -- how far a company of ours sees through fog
local GLADE = 6 -- nothing grows so near to where a company stands
local RANGE = 55 -- of a gun on a tower
local AIM = 5 -- of one on wheels, which turns its barrel only to what is near
local LIFT = Vector3(0, 0.3, 0) -- so that lines don't sink into the ground

local Army = { bar = Wall.build, findWall = Wall.find }
Army.__index = Army

function Army.new(map, sounds)
    load("weapons/Bow") -- takes a moment, which would be felt when the first company comes
    local land = map.land.transform
    local signs = Object.Instantiate(land:Find("Orders").sceneObject, land).transform
    local self = setmetatable({ lens = map.lens, land = land, sounds = sounds }, Army)
    self.isFight, self.isHidden = false, false
    self.heard = signs:Find("Drum")
    self.ring = signs:Find("Ring")
    self.way = signs:Find("Way"):GetComponent(Engine.LineRenderer)
    self.rest = signs:Find("Rest"):GetComponent(Norq.TerrainMarchLineRenderer)
    self:begin()
    Groups.onAttackEffect:AddListener(function(hit) Fight.count(self, hit) end)
    return self
end

function Army:begin()
    self.companies = {} -- in the order in which they were raised
    self.owners, self.blows = {}, {} -- by man: his company, and how many hit him
    self.raised = 0 -- so many men of ours
    self.isSent = false -- somebody was told to go
    self.isGlowing, self.called = false, nil
    self.goal = nil -- where all of ours were sent
    self.drum = nil -- whose drummer they hear
    self.gun, self.target = nil, nil -- on the tower, and at whom it aims
end

function Army:clear()
    self:pick(nil)
    self:sound(false)
    for _, company in ipairs(self.companies) do self:disband(company) end
    if self.gun then Groups:Remove(self.gun) end
    self:begin()
end

-- Nobody is in it yet.
function Army:found(team, x, z, turn)
    local body = Engine.SceneObject("Company")
    body.transform:SetParent(self.land, true)
    body.transform:SetPositionAndRotation(Ground.at(x, z), Engine.Quaternion.Euler(0, turn, 0))
    local group = body:AddComponent(Norq.PveBattleUnitGroup)
    local company = { group = group, leader = group:Create(team), team = team, stops = {} }
    company.fray, company.closing = 0, 0 -- seconds, see Fight
    company.glades = {} -- where no trees grow meanwhile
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

-- Whoever hits him meets that company.
function Army:enroll(company, man)
    self.owners[man.Index] = company
    self.blows[man.Index] = 0
    company.last = man
end

-- Swords in front, archers behind them, who shoot that far and look three times as far, then cannons and their drummer.
-- Gives the group back, for orders.
function Army:raise(team, x, z, swords, archers, reach, cannons)
    local company = self:found(team, x, z, 0)
    local group = company.group
    self:clearGround(company, group.transform.position)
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
    if team == Team.PLAYER and self.goal then self:send(company, self.goal) end -- all were sent, also who came later
    return group
end

function Army:clearGround(company, place)
    company.glades[#company.glades + 1] = Terrain:CreateObstacle(place, GLADE)
end

function Army:dress(company) Groups:SetColor(company.leader, colors[company.team]) end

-- A gun on a tower, which turns after our companies.
function Army:arm(tower)
    self.tower, self.gun = tower, Groups:Create(tower.position, Engine.Quaternion.identity, "Gun")
    Norq.TowerGunUnit.Create(self.gun, load("units/Archer", Norq.UnitData), Vector3(0, 0, 0), tower, 2) -- who aims it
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
    self:showSigns()
    if company then self:plan(company) end
end

function Army:showSigns()
    local isShown = self.picked ~= nil and not self.isHidden
    for _, sign in ipairs { self.ring, self.way, self.rest } do sign.sceneObject:SetActive(isShown) end
end

-- Ours glow while one of them is to be picked.
function Army:glow(isOn)
    self.isGlowing = isOn
    for _, company in ipairs(self.companies) do
        if company.team == Team.PLAYER and company ~= self.picked then Groups:SetOutline(company.leader, isOn) end
    end
end

-- For a moment.
function Army:call()
    if self.isGlowing then return end
    self.called = CALLED
    self:glow(true)
end

-- Nobody sees them while others need their ground.
function Army:hide(isHidden)
    if isHidden == self.isHidden then return end
    self.isHidden = isHidden
    local from, to = isHidden and 1 or 0, isHidden and 0 or 1
    for _, company in ipairs(self.companies) do Groups:SequenceFade(company.leader, from, to, FADING) end
    self:showSigns()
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

-- Where the pointer met the ground. A pin is a goal, whoever stands below it.
function Army:order(point, isPin)
    local company = not isPin and self:find(point)
    if company then
        self.sounds.click()
        return self:pick(company)
    end
    if not self.picked then return self:call() end
    self.sounds.click()
    self.goal = nil -- now they go one by one
    self:send(self.picked, point)
end

function Army:send(company, point)
    local wall = self:findWall(point, point + Vector3(0, 0, 0.1))
    if wall then
        local body = wall.group.transform
        point = body.position + body.forward * BEYOND
    end
    -- Whoever is sent to a wall, or with all of ours, goes to fight.
    company.isRetreating = not (wall or self.goal) and Fight.isRetreat(self, company, point)
    company.stops = route(company.group.transform.position, point)
    self:clearGround(company, company.stops[#company.stops])
    self:march(company)
    self.isSent = true
end

-- All of ours who don't fight go there, and stand round it side by side.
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
        if Ground.step(place, point) > STEP then place = point end -- not below a cliff
        local function way(company) return away(company.group.transform.position, place) end
        table.sort(free, function(a, b) return way(a) > way(b) end)
        self:send(table.remove(free), place) -- who is nearest
    end
end

-- To the next stop. Whoever must go through a wall breaks it first, unless he retreats: then he strikes nobody.
function Army:march(company)
    local group, stop = company.group, company.stops[1]
    company.foe = nil -- whom it went for before
    company.wall = not company.isRetreating and self:findWall(group.transform.position, stop)
    if company.wall then group:Attack(company.wall.leader)
    elseif company.isRetreating then group:March(stop)
    else group:AttackMarch(stop) end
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
    local group, wall, stop = company.group, company.wall, company.stops[1]
    if not stop then return self:stay(company) end
    if wall and wall.isGone then return self:march(company) end
    if away(group.transform.position, stop) < NEAR then
        table.remove(company.stops, 1)
        if company.stops[1] then self:march(company) end
    elseif group:IsIdle() then -- a fight came between, or a retreat leads no farther
        company.isRetreating = false
        self:march(company)
    end
end

-- Only an idle company minds who shoots at it.
function Army:stay(company)
    company.isRetreating = false
    if Fight.isOn(company) or not Groups:IsArrive(company.leader) then return end
    company.foe, company.wall = nil, nil
    if company.group:IsIdle() then Fight.help(self, company) else company.group:Idle() end
end

-- They come for ours after so many seconds.
function Army:press(group, delay)
    for _, company in ipairs(self.companies) do
        if company.group == group then company.delay = delay end
    end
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

-- While the player looks at something else nobody leads them, and nobody falls.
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
            self:fall(company, i)
        else
            Fight.advance(company, count)
            if company.team == Team.PLAYER then
                self:goOn(company)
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

-- It leaves the field once its last man lies there.
function Army:fall(company, i)
    if company == self.picked then self:pick(nil) end
    company.fray = 0 -- nobody comes for it any more
    company.falling = (company.falling or FALLING) - Time.deltaTime
    if company.falling > 0 then return end
    self:disband(company)
    table.remove(self.companies, i)
end

-- Ours wear the colour that was chosen last, and glow no longer than they are called.
function Army:paint()
    if self.color ~= colors[Team.PLAYER] then
        self.color = colors[Team.PLAYER]
        for _, company in ipairs(self.companies) do self:dress(company) end
    end
    if not self.called then return end
    self.called = self.called - Time.deltaTime
    if self.called > 0 then return end
    self:glow(false)
    self.called = nil
end

-- A ring about the picked company, and a line to its next stop.
function Army:show(leader)
    self.ring.position = Groups:GetTranslation(leader) + LIFT
    self.ring.localScale = Vector3(1, 1, 1) * (Groups:GetRadius(leader) + 2.5)
    local way = self.way
    way.positionCount = 0
    if Groups:IsArrive(leader) then return end
    Groups:RenderMarchLine(leader, way)
    for i = 0, way.positionCount - 1 do way:SetPosition(i, way:GetPosition(i) + LIFT) end
end

return Army
