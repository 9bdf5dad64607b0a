-- A wall of pieces side by side. Each piece is a company that can't walk. Cannons can break the wall, and companies
-- whose path leads through it must break it first.
local Fighter, Team = Norq.PveBattleUnit, Norq.ArcadeTeam
local colors, load = require("Colors"), require("Load")
local Vector2 = Engine.Vector2
local away = require("Ground").away

local BREACH, SCRATCH = 2.5, 0.01 -- damage of a hit on a piece of the wall: by companies with cannons, and by others
local GAP = 2.6 -- a company can pass a piece of the wall at this distance

local Wall = {}

-- Builds a wall. `turn` is the direction in degrees in which the player's companies march when they break through.
function Wall.build(army, places, turn)
    for _, place in ipairs(places) do
        local x, z = place[1], place[2]
        -- The group is neutral, because companies would attack an enemy group whenever it is near. Its only unit is an
        -- enemy, because units only attack enemies.
        local piece = army:found(Team.NEUTRAL, x, z, turn)
        piece.team = Team.ENEMY
        local kind, color = load("units/Rampart", Norq.UnitData), colors[piece.team]
        army:enroll(piece, Fighter.Create(piece.leader, piece.team, kind, color, 0, 10))
        Fighter.Stun(piece.last, true)
        piece.obstacle = Norq.Gameplay.Nav:CreateObstacle(Vector2(x, z), Vector2(2.5, 2.5))
    end
end

-- Returns the nearest piece that blocks the straight line from one place to another, or nil.
function Wall.find(army, from, to)
    local found, nearest = nil, math.huge
    local x, z = to.x - from.x, to.z - from.z
    for _, company in ipairs(army.companies) do
        local at = company.obstacle and company.group.transform.position
        if at then
            local fraction = ((at.x - from.x) * x + (at.z - from.z) * z) / (x * x + z * z)
            fraction = math.min(math.max(fraction, 0), 1)
            -- The point on the line from `from` to `to` that is nearest to this piece of the wall.
            local passing = { x = from.x + x * fraction, z = from.z + z * fraction }
            local distance = away(at, from)
            if distance < nearest and away(at, passing) < GAP then found, nearest = company, distance end
        end
    end
    return found
end

function Wall.weigh(striker) return striker and striker.hasGuns and BREACH or SCRATCH end

return Wall
