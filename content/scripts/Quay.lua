-- Life in the harbour while the camera is close: people walk around and watch the sea or marching soldiers, and a donkey
-- brings barrels.
local People, Groups, View = Norq.Gameplay.Civilians, Norq.Gameplay.UnitGroup, Norq.Gameplay.Camera
local Aircraft = Norq.TerrainAircraftUnit
local Vector3, Time = Engine.Vector3, Engine.Time
local Townsperson, away = require("Townsperson"), require("Ground").away
local random, min, max = math.random, math.min, math.max

local CLOSE = 2 -- farthest level of detail at which people are visible
local PEOPLE = 9
-- Where people stand: distances along the shore and towards the sea, relative to the crane. No spot is on the cart's
-- path.
local SPOTS = {
    { -9, -8.5 }, { -3.5, -6.5 }, { 7, -4.5 }, { 8.2, -4 }, { 7, 2.2 }, { 13, 2.4 }, { 15, -0.2 },
    { 17.5, -0.4 }, { 10, -8 }, { 24, -1 }, { 21, 2.4 }, { -14, -10 }, { -17, -15 },
}
local SEA, STOP = { 5, 60 }, { -6, -3.5 } -- where people look, and where the cart's path ends
local SIGHT = 90 -- distance up to which people look at soldiers
local DANGER = 55 -- radius around a battle in which the mail plane is hidden
local PAUSE = 0.4 -- seconds between two searches for soldiers
local LOAD = 3 -- barrels on a cart
local UNLOADING, TURNING = 1.2, 2 -- seconds to unload a barrel, and for the donkey to turn around
local CARRYING = 16 -- seconds between two barrels that are taken away from the quay

local Quay = {}
Quay.__index = Quay

function Quay.new(game)
    local place = game.map.land.transform:Find("Harbour")
    local self = setmetatable({ game = game, time = 0, wait = 0, stored = 6, carried = 0 }, Quay)
    self.people, self.taken, self.spots = {}, {}, {}
    self.ground, self.traffic = place:Find("Quay"), place:Find("Traffic").sceneObject
    self.waiting, self.barrels = self.ground:Find("Waiting"), self.ground:Find("Barrels")
    for i, spot in ipairs(SPOTS) do self.spots[i] = self:at(spot) end
    self.sea, self.stop = self:at(SEA), self:at(STOP)
    self.traffic:SetActive(false)
    return self
end

function Quay:at(spot) return self.ground:TransformPoint(Vector3(spot[1], 0, spot[2])) end

function Quay:open(isOpen)
    self.isOpen = isOpen
    self.traffic:SetActive(isOpen)
    self.waiting.sceneObject:SetActive(false)
    for _, person in ipairs(self.people) do People:Remove(person.unit) end
    self.people, self.taken, self.since = {}, {}, nil
    if not isOpen then return end
    for i = 1, PEOPLE do
        local person = { rest = 6 * random() }
        self:choose(person)
        person.unit = Townsperson.new(self.spots[person.spot], i)
        People:SetLookAtTarget(person.unit, self.sea)
        self.people[i] = person
    end
end

-- Chooses another free place for a person.
function Quay:choose(person)
    local spot = random(#SPOTS)
    while self.taken[spot] do spot = spot % #SPOTS + 1 end
    if person.spot then self.taken[person.spot] = nil end
    person.spot, self.taken[spot] = spot, true
end

function Quay:walk(person)
    if person.rest > 0 then
        person.rest = person.rest - Time.deltaTime
        if person.rest > 0 then return end
        self:choose(person)
        People:March(person.unit, self.spots[person.spot])
    elseif People:IsMarchDone(person.unit) then
        person.rest = 5 + 12 * random()
    end
end

-- Returns two positions: that of the nearest marching group in sight, and that of any fighting group. Each is nil if
-- there is no such group.
function Quay:findSoldiers()
    local here, nearest = self.ground.position, SIGHT
    local game, story = self.game, self.game.story
    local parade, fight
    for _, companies in ipairs { game.parade.files, game.battle.companies, story and story.army.companies } do
        for _, company in ipairs(companies) do
            local place = Groups:GetTranslation(company.leader)
            local distance = away(place, here)
            if Groups:IsInBattle(company.leader) then fight = place end
            if distance < nearest and not Groups:IsArrive(company.leader) then nearest, parade = distance, place end
        end
    end
    return parade, fight
end

function Quay:look()
    local parade, fight = self:findSoldiers()
    for _, person in ipairs(self.people) do
        People:SetLookAtTarget(person.unit, parade or self.sea)
        if parade and person.rest > 3 and random() < 0.04 then Townsperson.wave(person.unit) end
    end
    if fight and not self.danger then self.danger = Aircraft.CreateBattleField(fight, DANGER)
    elseif self.danger and not fight then
        Aircraft.RemoveBattleField(self.danger)
        self.danger = nil
    end
end

-- Sets the number of barrels on the quay.
function Quay:store(count)
    self.stored = min(max(count, 0), self.barrels.childCount)
    for i = 1, self.barrels.childCount do
        local barrel = self.barrels:GetChild(i - 1)
        barrel.sceneObject:SetActive(i <= self.stored)
    end
end

-- Unloads the cart that waits at the quay. The waiting cart is a separate object, because the moving cart is hidden
-- whenever it stops.
function Quay:unload()
    local waiting, now = self.waiting, self.time
    local cart = self.traffic.transform:Find("Cart"):GetChild(0)
    local rests = not cart.sceneObject.activeSelf
    local isHere = rests and (cart.position - self.stop).magnitude < 3
    if isHere and not self.since then
        waiting:SetPositionAndRotation(cart.position, cart.rotation)
        self.since, self.unloaded, self.back = now, 0, waiting.localEulerAngles.y
    elseif not isHere then self.since = nil end
    waiting.sceneObject:SetActive(isHere)
    if rests then cart:Find("Load").sceneObject:SetActive(not isHere) end
    if not isHere then
        if now < self.carried then return end
        self.carried = now + CARRYING
        return self:store(self.stored - 1)
    end
    local seconds, load = now - self.since, waiting:Find("Load")
    local unloaded = min(seconds // UNLOADING, LOAD)
    self:store(self.stored + unloaded - self.unloaded)
    self.unloaded = unloaded
    for i = 1, LOAD do load:GetChild(i - 1).sceneObject:SetActive(i > unloaded) end
    local fraction = min(max((seconds - LOAD * UNLOADING) / TURNING, 0), 1)
    waiting.localEulerAngles = Vector3(0, self.back + 180 * (1 - fraction * fraction * (3 - 2 * fraction)), 0)
end

function Quay:advance()
    local isOpen = self.game.map.isOpen and View.Lod <= CLOSE
    if isOpen ~= self.isOpen then self:open(isOpen) end
    if not isOpen then return end
    self.time = self.time + Time.deltaTime
    for _, person in ipairs(self.people) do self:walk(person) end
    self:unload()
    self.wait = self.wait - Time.deltaTime
    if self.wait > 0 then return end
    self.wait = PAUSE
    self:look()
end

return Quay
