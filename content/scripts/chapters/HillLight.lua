-- A gun and two companies defend the hill. The player builds a workshop in town, and gets cannons.
local PLAYER, ENEMY = Norq.ArcadeTeam.PLAYER, Norq.ArcadeTeam.ENEMY

local YARD = { x = 142, z = 192 }
local WALL = { { 130.1, 144 }, { 131.6, 142.6 }, { 133.2, 141.2 }, { 134.7, 139.8 } }
local PATH = { { x = 124, z = 135 }, { x = 140, z = 148 } } -- the way up to the lighthouse, which the wall blocks

-- Lets the player build the workshop: a house follows the pointer over the town's ground until a click places it.
local function build(story)
    local map, town = story.game.map, story.game.town
    local orders, count = map.usual, #town.houses
    local function carry(point) town:carry(point) end
    story:tell("WORKSHOP")
    story:point(YARD.x, YARD.z, 2)
    story:look(YARD.x, YARD.z, 2.4)
    town:enter()
    map.usual = { click = function(point) town:set(point) end, drag = carry, carry = carry }
    story:wait(function()
        -- The player may have used the building demo in Town.lua meanwhile. Closing the demo removes the house that
        -- follows the pointer, so another one is created.
        if not town.carried then town:enter() end
        return #town.houses > count
    end)
    town:leave()
    map.usual = orders
    story:point(nil)
    story:rest()
    story:wait(2.5) -- so that the player sees the workshop rise
end

local function sendCannons(army) army:raise(PLAYER, 95, 143, 8, 0, 0, 3) end

return function(story)
    local army, game = story.army, story.game
    local land = game.map.land.transform
    game.town:clear() -- an earlier try may have left a workshop
    army:raise(PLAYER, 78, 140, 24, 0)
    army:raise(PLAYER, 88, 137, 24, 0)
    army:raise(PLAYER, 80, 131, 0, 16)
    army:raise(ENEMY, 143, 154, 12, 8, 4):Hold()
    army:raise(ENEMY, 147, 126, 20, 0)
    army:buildWall(WALL, 45)
    army:arm(land:Find("Tower"))
    build(story)
    sendCannons(army)
    story:tell("CANNONS")
    story:look(91, 141, 3)
    story:wait(4)

    story:tell("HILL", true)
    story:look(116, 148, 5.9)
    story:point(WALL[2][1], WALL[2][2], 2)
    local function findPiece()
        if army.drum.isGone then sendCannons(army) end -- without cannons, breaking the wall would take too long
        return army:findWall(PATH[1], PATH[2])
    end
    local function isBreached() return not findPiece() end
    story:wait(function() return army.drum.stops[1] or isBreached() end)
    story:tell("DRUM", true)
    story:wait(8)
    story:wait(function()
        local piece = findPiece()
        -- If the cannons have no destination, the text HILL asks the player to send them to the wall. Otherwise, the
        -- text BREACH says that they will break the wall.
        story:tell(army.drum.stops[1] and "BREACH" or "HILL", true)
        return not piece or piece.dying
    end)
    story:look(WALL[2][1], WALL[2][2], 3.2)
    story:wait(2.5)
    story:wait(isBreached)
    story:tell("RUSH", true)
    story:look(138, 149, 5)
    story:wait(function() return story:hunt(2) end)
    story:light("HILL_LIT", 126, 163)
end
