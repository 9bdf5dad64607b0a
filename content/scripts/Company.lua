-- An interactive demo in which the player commands a company. An enemy patrol guards the foot of the hill, and a gun on
-- the lighthouse aims at the company.
local Team, Vector3 = Norq.ArcadeTeam, Engine.Vector3

local VIEW = { 157, 197, 3.4, math.pi }
local HOME = { x = 158, z = 209 }
local ROUND = { Vector3(144, 0, 190), Vector3(156, 0, 188), Vector3(168, 0, 190) }

return function(map, sounds)
    local army = require("Army").new(map, sounds)
    map:tool("COMPANY", {
        view = VIEW, isOnField = true,
        click = function(point) army:order(point) end,
        choose = function(isChosen)
            army:clear()
            if not isChosen then return end
            army:raise(Team.PLAYER, HOME.x, HOME.z, 24, 12)
            -- The short range of the enemy's archers, 3, also limits how far the patrol chases other companies.
            army:raise(Team.ENEMY, ROUND[1].x, ROUND[1].z, 8, 8, 3):Patrol(ROUND, 1, 3)
            army:arm(map.land.transform:Find("Tower"))
        end,
    })
    return army
end
