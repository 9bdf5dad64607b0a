-- The first battle: the player learns to select and send companies, and takes the harbour's lighthouse from a few
-- enemies.
local PLAYER, ENEMY = Norq.ArcadeTeam.PLAYER, Norq.ArcadeTeam.ENEMY
local Vector3 = Engine.Vector3

local LIGHT = { x = 69, z = 148 }
local ROUND = { Vector3(68, 0, 134), Vector3(85, 0, 138), Vector3(79, 0, 152) }

-- A lantern bearer brings the light to the lighthouse, over a bridge that rises out of the water for it.
local function bring(story)
    local causeway = story.game.causeway
    story:tell("BEARER")
    story:keep(story.lights.burning + 1) -- the battle is won, even if the player quits before the lighthouse is lit
    causeway:open()
    story:look(58, 147, 3)
    causeway:send(Vector3(LIGHT.x, 0, LIGHT.z))
    local function isThere() return not causeway.path[1] end
    story:wait(isThere)
    causeway:send(Vector3(44, 0, LIGHT.z)) -- the lantern bearer waits for the bridge
    story:wait(isThere)
end

return function(story)
    local army = story.army
    army:raise(PLAYER, 104, 206, 24, 0)
    army:raise(PLAYER, 116, 209, 24, 0)
    army:raise(PLAYER, 111, 200, 0, 16)
    army:raise(ENEMY, LIGHT.x, LIGHT.z, 14, 0)
    army:raise(ENEMY, ROUND[1].x, ROUND[1].z, 8, 6):Patrol(ROUND, 1, 3)
    story.game.fog:show(true)
    story:look(110, 202, 3)
    story:point(LIGHT.x, LIGHT.z, 1)

    story:tell("PICK")
    army:glow(true)
    story:wait(function() return army.picked end)
    army:glow(false)
    story:look(82, 170, 6)
    story:wait(function()
        story:tell(army.picked and "SEND" or "PICK") -- the player may have deselected the company again
        return army.isSent
    end)
    story:tell("FIGHT", true)
    story:wait(function() return story:hunt(1) end)
    story.game.fog:show(false)
    bring(story)
    story:light("HARBOUR_LIT", 50, 140)
end
