-- The rules of fights: counts hits, decides when a unit dies, and makes the player's companies fight back and help each
-- other.
local Groups = Norq.Gameplay.UnitGroup
local Team = Norq.ArcadeTeam
local Time = Engine.Time
local Drum, Wall = require("Drum"), require("Wall")
local away = require("Ground").away
local route = require("Roads")

local HITS = 5 -- damage that kills a unit, or destroys a piece of a wall; a normal hit on a unit does 1
local FIGHT_TIME = 4 -- seconds after a hit for which a company counts as fighting; cannons fire every three seconds
local SIGHT = 21 -- distance within which companies with archers usually attack enemies
local AMONG = 5 -- distance at which two companies are intermingled, so that neither is behind the other
local HELP = 18 -- how far a company goes to help another one
local CLOSING = 3 -- seconds until a company may close its ranks again
local PAUSE = 1 -- seconds between two decisions of an attacking company

local Fight = {}

-- Whether a company is fighting. This is false if only a tower's gun attacks it, or once the enemy that it fought last
-- is dead.
function Fight.isOn(company) return company.fightTime > 0 and not company.rival.dying end

local function meet(company, rival) company.rival, company.fightTime = rival, FIGHT_TIME end

-- Lets a company attack an enemy, unless the company is attacking another enemy, is retreating, or must break a wall in
-- its way.
local function turn(company, enemy)
    local isBusy = company.enemy and not company.enemy.dying
    if isBusy or company.wall or company.isRetreating then return end
    company.enemy = enemy
    company.group:Attack(enemy.leader)
    meet(company, enemy)
end

function Fight.count(army, hit)
    local unit, striker = hit.receiver, hit.emitter.Index
    local company, enemy = army.owners[unit.Index], army.owners[striker]
    local drum = army.drum
    if not company or army.isResting or drum and drum.last.Index == striker then return end -- drumming does no damage
    -- Hits on a wall don't start a fight, unless the attacker must break through the wall (`enemy.wall`).
    if enemy and (enemy.wall or not company.obstacle) then
        if company.team == Team.PLAYER then turn(company, enemy) end
        meet(company, enemy)
        meet(enemy, company)
    end
    local before = army.hits[unit.Index]
    local hits = before + (company.obstacle and Wall.weigh(enemy) or Drum.weigh(company))
    army.hits[unit.Index] = hits
    if before < HITS and hits >= HITS then Norq.PveBattleUnit.Die(unit) end
end

-- Whether a march to `goal` leads a company away from nearby enemies, without passing them or reaching other enemies.
function Fight.isRetreat(army, company, goal)
    local at, isNear = company.group.transform.position, false
    local length = away(at, goal)
    for _, enemy in ipairs(army.companies) do
        if enemy.team == Team.ENEMY and not enemy.obstacle then
            local place = enemy.group.transform.position
            local before, after = away(place, at), away(place, goal)
            if before >= SIGHT then
                if after < SIGHT then return false end -- no retreat: the march leads to this enemy
            elseif after < before or after < length - AMONG then return false -- the path nears or passes this enemy
            else isNear = true end
        end
    end
    return isNear
end

-- Lets an idle company of the player help others: it attacks a nearby enemy that is fighting.
function Fight.help(army, company)
    local at = company.group.transform.position
    for _, enemy in ipairs(army.companies) do
        local isNear = away(enemy.group.transform.position, at) < HELP
        if isNear and enemy.team == Team.ENEMY and not enemy.obstacle and Fight.isOn(enemy) then return turn(company, enemy) end
    end
end

-- Closes a company's ranks after losses. Otherwise, its last units might stand too far away from enemies to attack.
local function closeRanks(company, count)
    company.closing = company.closing - Time.deltaTime
    if company.closing > 0 or count == company.count then return end
    company.count, company.closing = count, CLOSING
    company.group:UpdatePlacements()
end

-- Updates a company's fight. `count` is the number of its units that are alive.
function Fight.advance(company, count)
    company.fightTime = company.fightTime - Time.deltaTime
    closeRanks(company, count)
end

-- A company with a `delay` attacks the player's companies after that many seconds. It goes from the nearest one to the
-- next, until one side is dead.
function Fight.press(army, company)
    local group, leader = company.group, company.leader
    company.delay = company.delay - Time.deltaTime
    local isBusy = not group:IsIdle()
    -- Whether the company has stopped before reaching its enemy. It then takes the path that Roads.lua finds.
    local isStuck = isBusy and Groups:IsArrive(leader) and not Groups:IsInBattle(leader)
    if company.delay > 0 or isBusy and not isStuck then return end
    company.delay = PAUSE
    local at, nearest, enemy = group.transform.position, math.huge, nil
    for _, other in ipairs(army.companies) do
        if other.team == Team.PLAYER and not other.dying then
            local distance = away(other.group.transform.position, at)
            if distance < nearest then nearest, enemy = distance, other end
        end
    end
    if not enemy then return end
    if not isStuck then return group:Attack(enemy.leader) end
    local stops = route(at, enemy.group.transform.position)
    group:AttackMarch(stops[1])
end

return Fight
