-- A wall of pieces side by side, companies of one without legs. It stands until cannons break it, and whoever must go
-- through it breaks it first.
local Fighter, Team = Norq.PveBattleUnit, Norq.ArcadeTeam
local colors, load = require("Colors"), require("Load")
local Vector2 = Engine.Vector2
local away = require("Ground").away

local BREACH, SCRATCH = 2.5, 0.01 -- what a blow is worth against it, from cannons and from others
local GAP = 2.6 -- so much room on both sides lets a company through

local Wall = {}

-- Its pieces look that way. Companies go for every enemy nearby, but for a wall only when it is in their way: so each
-- piece is an enemy, whom men strike, in a neutral group.
function Wall.build(army, places, turn)
    for _, place in ipairs(places) do
        local x, z = place[1], place[2]
        local piece = army:found(Team.NEUTRAL, x, z, turn)
        piece.team = Team.ENEMY
        local kind, color = load("units/Rampart", Norq.UnitData), colors[piece.team]
        army:enroll(piece, Fighter.Create(piece.leader, piece.team, kind, color, 0, 10))
        Fighter.Stun(piece.last, true)
        piece.obstacle = Norq.Gameplay.Nav:CreateObstacle(Vector2(x, z), Vector2(2.5, 2.5))
    end
end

-- The first piece that stands on the straight way from place to place.
function Wall.find(army, from, to)
    local found, nearest = nil, math.huge
    local x, z = to.x - from.x, to.z - from.z
    for _, company in ipairs(army.companies) do
        local at = company.obstacle and company.group.transform.position
        if at then
            local share = ((at.x - from.x) * x + (at.z - from.z) * z) / (x * x + z * z)
            share = math.min(math.max(share, 0), 1)
            local passing = { x = from.x + x * share, z = from.z + z * share } -- where the way comes nearest
            local distance = away(at, from)
            if distance < nearest and away(at, passing) < GAP then found, nearest = company, distance end
        end
    end
    return found
end

function Wall.weigh(striker) return striker and striker.hasGuns and BREACH or SCRATCH end

return Wall
