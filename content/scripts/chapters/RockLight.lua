-- The land in front of the rock is burnt, and heals only around the player's companies, which carry lanterns. The last
-- garrison comes out to attack them.
local PLAYER, ENEMY = Norq.ArcadeTeam.PLAYER, Norq.ArcadeTeam.ENEMY
local Vector3, Object = Engine.Vector3, Engine.Object
local load = require("Load")

local LIGHT = { x = 228, z = 116 }
local BURNT = Vector3(186, 2.56, 121)
local MEADOW = Vector3(154, 2.5, 111) -- where the player's companies start
local FIELD = { 180, 118, 5.7 } -- camera view of the battlefield
local SEA, BEACH, SAILING = Vector3(262, -1.3, 172), Vector3(216, -1.3, 145), 7 -- the ship's course, and seconds for it
-- The bridge was made for the harbour. Rotating it by 180 degrees about this point moves it to the rock's lighthouse.
local SHORE = { x = 133.25, z = 132 }

-- Creates burnt land. Returns a function that gives a carrier a lantern, which heals the land and disappears with the
-- carrier.
local function burn(story)
    local land = story.game.map.land.transform
    local waste = Object.Instantiate(land:Find("Waste").sceneObject, land).transform
    waste.position = BURNT
    waste:Find("Healer").sceneObject:SetActive(false)
    story.prop = waste.sceneObject
    return function(carrier)
        local lamp = Object.Instantiate(waste:Find("Lantern").sceneObject, waste).transform
        lamp.position = carrier.position
        lamp.sceneObject:SetActive(true)
        lamp:SetParent(carrier, true)
        return lamp
    end
end

-- A ship lands another company on the beach.
local function reinforce(story, light)
    local ship = Object.Instantiate(load("table/Ship"), story.prop.transform).transform
    local start = story.time
    story:tell("SHIP", true)
    ship.localScale = Vector3(9, 9, 9)
    ship.rotation = Engine.Quaternion.LookRotation(BEACH - SEA)
    story:look(BEACH.x, BEACH.z, 4)
    story:wait(function()
        story:hunt(3)
        local progress = math.min((story.time - start) / SAILING, 1)
        ship.position = SEA + (BEACH - SEA) * (progress * (2 - progress))
        return progress == 1
    end)
    light(story.army:raise(PLAYER, BEACH.x - 6, BEACH.z - 1, 24, 0).transform)
    story.army:call()
    story:wait(2)
    story:look(table.unpack(FIELD))
end

local function bring(story, light)
    local causeway = story.game.causeway
    local function go(x)
        causeway:send(Vector3(x, 0, LIGHT.z))
        story:wait(function() return not causeway.path[1] end)
    end
    story:tell("ROCK_BEARER")
    story:keep(story.lights.burning + 1) -- the battle is won, even if the player quits before the lighthouse is lit
    causeway:open(SHORE)
    light(causeway.bearer)
    story:look(200, LIGHT.z, 3.5)
    go(197.5)
    go(222) -- over the bridge: the lantern bearer waits on the shore until the bridge has risen
end

return function(story)
    local army = story.army
    army:raise(PLAYER, MEADOW.x, MEADOW.z, 24, 0)
    army:raise(PLAYER, MEADOW.x - 3, MEADOW.z - 9, 24, 0)
    army:raise(PLAYER, MEADOW.x - 10, MEADOW.z - 4, 0, 16)
    army:raise(PLAYER, MEADOW.x - 27, MEADOW.z + 4, 8, 0, 0, 3)
    local garrison = {
        army:raise(ENEMY, 187, 129, 34, 0),
        army:raise(ENEMY, 197, 127, 34, 0),
        army:raise(ENEMY, 194, 139, 17, 17, 4),
    }
    local light = burn(story)
    for _, company in ipairs(army.companies) do
        if company.team == PLAYER then light(company.group.transform) end
    end
    story:look(table.unpack(FIELD))
    story:tell("ROCK", true)
    for i, group in ipairs(garrison) do army:press(group, 4 + 3 * i) end
    local count = #army.companies
    local function isDecided() return story:hunt(3) or #army.companies < count end -- one side has lost a company
    story:wait(function() return isDecided() or army.isSent end)
    local start = story.time
    story:tell("DRUM", true)
    story:wait(function() return isDecided() or story.time > start + 8 end)
    story:tell("LANTERNS", true)
    story:wait(isDecided)
    if not story:hunt(3) then reinforce(story, light) end
    story:wait(function() return story:hunt(3) end)
    bring(story, light)
    story.prop:AddComponent(Norq.WastelandRevealer).radius = 30 -- heals all of the land
    story:light("ROCK_LIT", 208, 110)
end
