-- The land before the rock is burnt, and heals only round those who carry our light. The last garrison comes out to meet them.
local PLAYER, ENEMY = Norq.ArcadeTeam.PLAYER, Norq.ArcadeTeam.ENEMY
local Vector3, Object = Engine.Vector3, Engine.Object

local LIGHT = { x = 228, z = 116 }
local BURNT = Vector3(186, 2.56, 121)
local MEADOW = Vector3(154, 2.5, 111) -- where ours stand
local FIELD = { 180, 118, 5.7 } -- where they meet the others
local AWAY = Vector3(0, -20, 0)
local SEA, BEACH, SAILING = Vector3(262, -1.3, 172), Vector3(216, -1.3, 145), 7 -- seconds from one to the other
local SHORE = { x = 133.25, z = 132 } -- half-way between both bridges

-- Burnt land, and a way to wait while it heals: round the lanterns that go with our companies, and with the bearer when he comes. Gives the first of them too.
local function burn(story)
    local land = story.game.map.land.transform
    local waste = Object.Instantiate(land:Find("Waste").sceneObject, land).transform
    waste.position = BURNT
    waste:Find("Healer").sceneObject:SetActive(false)
    local lamps, lantern = {}, waste:Find("Lantern").sceneObject
    for i = 1, 6 do
        lamps[i] = Object.Instantiate(lantern, waste).transform
        lamps[i].sceneObject:SetActive(true)
    end
    story.prop = waste.sceneObject
    local function follow()
        local carriers, bearer = {}, story.game.causeway.scene and story.game.causeway.bearer
        for _, company in ipairs(story.army.companies) do
            if company.team == PLAYER then carriers[#carriers + 1] = company.group.transform end
        end
        if bearer then carriers[#carriers + 1] = bearer end
        for i, lamp in ipairs(lamps) do lamp.position = carriers[i] and carriers[i].position or AWAY end
    end
    return function(isDone)
        story:wait(function()
            follow()
            return isDone()
        end)
    end, lamps[1]
end

-- A ship lands another company on the beach.
local function reinforce(story, heal)
    local ship, start = Object.Instantiate(story.game.map.load("table/Ship"), story.prop.transform).transform, story.time
    story:tell("SHIP", true)
    ship.localScale = Vector3(9, 9, 9)
    ship.rotation = Engine.Quaternion.LookRotation(BEACH - SEA)
    story:look(BEACH.x, BEACH.z, 4)
    heal(function()
        local way = math.min((story.time - start) / SAILING, 1)
        ship.position = SEA + (BEACH - SEA) * (way * (2 - way))
        return way == 1
    end)
    story.army:raise(PLAYER, BEACH.x - 6, BEACH.z - 1, 24, 0)
    story.army:call()
    start = story.time
    heal(function() return story.time > start + 2 end)
    story:look(table.unpack(FIELD))
end

local function bring(story, heal)
    local causeway = story.game.causeway
    local function go(x, isThere)
        causeway:send(Vector3(x, 0, LIGHT.z))
        heal(isThere)
    end
    story:tell("ROCK_BEARER")
    causeway:open(SHORE)
    story:look(200, LIGHT.z, 3.5)
    go(197.5, function() return causeway.bridge.position.y > 2 end)
    go(222, function() return not causeway.way[1] end)
end

return function(story)
    local army = story.army
    army:raise(PLAYER, MEADOW.x, MEADOW.z, 24, 0)
    army:raise(PLAYER, MEADOW.x - 3, MEADOW.z - 9, 24, 0)
    army:raise(PLAYER, MEADOW.x - 10, MEADOW.z - 4, 0, 16)
    army:raise(PLAYER, MEADOW.x - 27, MEADOW.z + 4, 8, 0, 0, 3)
    local garrison = { army:raise(ENEMY, 187, 129, 34, 0), army:raise(ENEMY, 197, 127, 34, 0), army:raise(ENEMY, 194, 139, 17, 17, 4) }
    local heal, lamp = burn(story)
    story:look(table.unpack(FIELD))
    story:tell("ROCK", true)
    for i, group in ipairs(garrison) do army:press(group, 4 + 3 * i) end
    local count = #army.companies
    heal(function() return story:hunt(3) or army.isSent or #army.companies < count end)
    local start = story.time
    for _, line in ipairs { "DRUM", "LANTERNS" } do
        story:tell(line, true)
        heal(function() return story:hunt(3) or #army.companies < count or line == "DRUM" and story.time > start + 8 end)
    end
    reinforce(story, heal)
    heal(function() return story:hunt(3) end)
    bring(story, heal)
    lamp.position = BURNT
    lamp:GetComponent(Norq.WastelandRevealer).radius = 30
    story:light("ROCK_LIT", 208, 110)
end
