-- A company of our own, for whoever chooses the tool. A patrol keeps watch at the edge of the wood: it chases whoever comes near, and goes home when he is gone.
-- The gun on the lighthouse turns after us.
local Team, Vector3 = Norq.ArcadeTeam, Engine.Vector3

local HOME, ROUND = { x = 86, z = 142 }, { Vector3(118, 0, 102), Vector3(134, 0, 104), Vector3(150, 0, 101) }

return function(map, camera, sounds)
    local army = require("Army").new(map, sounds)
    map:tool("COMPANY", function(point) army:order(point) end, nil, function(isChosen)
        army:clear()
        if not isChosen then return end
        army:raise(Team.PLAYER, HOME.x, HOME.z, 24, 12)
        army:raise(Team.ENEMY, ROUND[1].x, ROUND[1].z, 8, 8, 3):Patrol(ROUND, 1, 3) -- who shoots less far doesn't chase us as far
        army:arm(map.land.transform:Find("Tower"))
        local wish = camera.wish
        wish.x, wish.z, wish.away = (HOME.x - 128) / 20, (HOME.z - 128) / 20, 3
    end)
    return army
end
