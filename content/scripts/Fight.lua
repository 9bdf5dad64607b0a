-- Who hits whom, and what comes of it. Men only strike: here stands when one falls, and whom a company turns on.
local Groups = Norq.Gameplay.UnitGroup
local Team = Norq.ArcadeTeam
local Time = Engine.Time
local Drum, Wall = require("Drum"), require("Wall")
local away = require("Ground").away
local route = require("Roads")

local BLOWS = 5 -- so many fell a man, or a piece of wall
local FRAY = 4 -- seconds after a blow for which a company still fights; cannons take three from one to the next
local SIGHT = 21 -- so near archers go for their foes
local AMONG = 5 -- so near two companies are mixed, and neither stands behind the other
local HELP = 18 -- how far a company goes to help another
local CLOSING = 3 -- seconds until ranks close again
local PAUSE = 1 -- seconds between two thoughts of a company that presses on

local Fight = {}

-- Not while a gun only aims at it, nor once its foes have fallen.
function Fight.isOn(company) return company.fray > 0 and not company.rival.falling end

local function meet(company, rival) company.rival, company.fray = rival, FRAY end

-- It goes for one after the other, and stops for nobody on a retreat or at a wall that is in its way.
local function turn(company, foe)
    local isBusy = company.foe and not company.foe.falling
    if isBusy or company.wall or company.isRetreating then return end
    company.foe = foe
    company.group:Attack(foe.leader)
    meet(company, foe)
end

function Fight.count(army, hit)
    local man, striker = hit.receiver, hit.emitter.Index
    local company, foe = army.owners[man.Index], army.owners[striker]
    local drum = army.drum
    if not company or army.isResting or drum and drum.last.Index == striker then return end -- drumming hurts nobody
    -- Whoever strikes a wall that isn't in his way fights nobody.
    if foe and (foe.wall or not company.obstacle) then
        if company.team == Team.PLAYER then turn(company, foe) end
        meet(company, foe)
        meet(foe, company)
    end
    local before = army.blows[man.Index]
    local blows = before + (company.obstacle and Wall.weigh(foe) or Drum.weigh(company))
    army.blows[man.Index] = blows
    if before < BLOWS and blows >= BLOWS then Norq.PveBattleUnit.Die(man) end
end

-- Whether that goal leads a company away from foes nearby, past none of them, and to no others.
function Fight.isRetreat(army, company, goal)
    local at, isNear = company.group.transform.position, false
    local way = away(at, goal)
    for _, foe in ipairs(army.companies) do
        if foe.team == Team.ENEMY and not foe.obstacle then
            local place = foe.group.transform.position
            local before, after = away(place, at), away(place, goal)
            if before >= SIGHT then
                if after < SIGHT then return false end -- to others
            elseif after < before or after < way - AMONG then return false -- nearer to him, or past him
            else isNear = true end
        end
    end
    return isNear
end

-- Whoever of ours has nothing to do helps those who fight nearby.
function Fight.help(army, company)
    local at = company.group.transform.position
    for _, foe in ipairs(army.companies) do
        local isNear = away(foe.group.transform.position, at) < HELP
        if isNear and foe.team == Team.ENEMY and not foe.obstacle and Fight.isOn(foe) then return turn(company, foe) end
    end
end

-- A company halts as far from its foes as its ranks are wide. If they stayed so after losses, its last men would first
-- stand too far away to strike.
local function closeRanks(company, count)
    company.closing = company.closing - Time.deltaTime
    if company.closing > 0 or count == company.count then return end
    company.count, company.closing = count, CLOSING
    company.group:UpdatePlacements()
end

-- Each frame, while so many still stand.
function Fight.advance(company, count)
    company.fray = company.fray - Time.deltaTime
    closeRanks(company, count)
end

-- A company with a `delay` comes for ours after so many seconds, and goes from the nearest one to the next until one
-- side has fallen.
function Fight.press(army, company)
    local group, leader = company.group, company.leader
    company.delay = company.delay - Time.deltaTime
    local isBusy = not group:IsIdle()
    -- No straight way leads to that foe.
    local isStuck = isBusy and Groups:IsArrive(leader) and not Groups:IsInBattle(leader)
    if company.delay > 0 or isBusy and not isStuck then return end
    company.delay = PAUSE
    local at, nearest, foe = group.transform.position, math.huge, nil
    for _, other in ipairs(army.companies) do
        if other.team == Team.PLAYER and not other.falling then
            local distance = away(other.group.transform.position, at)
            if distance < nearest then nearest, foe = distance, other end
        end
    end
    if not foe then return end
    if not isStuck then return group:Attack(foe.leader) end
    local stops = route(at, foe.group.transform.position)
    group:AttackMarch(stops[1])
end

return Fight
