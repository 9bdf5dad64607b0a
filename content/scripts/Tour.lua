-- Plays the whole story automatically, for tests and screenshots, if the setting "demo.script" names this script. Also
-- checks that the progress survives a restart.
local Groups = Norq.Gameplay.UnitGroup
local Team = Norq.ArcadeTeam
local Fight = require("Fight")
local Preferences = Engine.Preferences
local Vector3 = Engine.Vector3
local UI = Engine.UI

local HURRY = 20 -- only one of this many frames is drawn, to save time
local PATIENCE, TRIES = 300, 5 -- maximum seconds for a battle, and number of tries to win it
local YARD = Vector3(142, 2.5, 192) -- where there is space for a workshop

local function screenshot(name)
    Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(1)
    for _ = 1, 15 do coroutine.yield() end -- until fog and shadows are up to date
    Norq.Platform.TakeScreenshotToAlbum("", name, nil)
    coroutine.yield()
    coroutine.yield()
    Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(HURRY)
end

-- Waits in game time, which may run faster than real time.
local function wait(seconds)
    while seconds > 0 do
        coroutine.yield()
        seconds = seconds - Engine.Time.deltaTime
    end
end

local function waitFor(goal, seconds, isReached)
    while not isReached() do
        assert(seconds > 0, goal .. " wasn't reached")
        wait(0.5)
        seconds = seconds - 0.5
    end
end

local function try(game)
    local card = game.menu.card
    local function choose(name) card:Find(name):GetComponent(UI.Toggle).isOn = true end
    game.menu:toggle()
    wait(0.5)
    for _, name in ipairs { "Language/cn", "Quality/2", "Quality/0", "Language/en" } do
        choose(name)
        wait(0.2)
    end
    card:Find("Music/Slider"):GetComponent(UI.Slider).value = 0.3
    game.menu:toggle()
    game.book:open()
    wait(0.3)
    game.book:turn(2)
    wait(0.3)
    game.book:close()
    game.camera:zoom(0.5)
    game.camera.desired.turn = 2
    wait(1)
end

-- Tests the demo in Causeway.lua: sends the lantern bearer to the shore, and waits until a bridge has risen there.
local function cross(game)
    game.camera.desired.away = 12
    game.camera.pace = 9
    waitFor("The land", 30, function() return game.map.isOpen end)
    local tool = Engine.SceneObject.Find("Tools/Panel/CAUSEWAY"):GetComponent(UI.Toggle)
    tool.isOn = true
    game.map.chosen.click(Vector3(69, 2.5, 148))
    waitFor("The bridge", 30, function() return Engine.SceneObject.Find("Graph/Bridge").transform.position.y >= 2 end)
    tool.isOn = false
end

-- Simulates a click on the land. It never counts as the second half of a double click, however fast the game runs.
local function click(game, point)
    game.map.touched = nil
    game.map:OnTouch { phase = Engine.TouchPhase.Ended, position = game.map.lens:WorldToScreenPoint(point) }
end

-- Sends all the player's companies to a place. Pass `isMixed` if the companies stand so close together that a click
-- could select the wrong one: they are then selected without clicks.
local function send(game, x, y, z, isMixed)
    local army = game.story.army
    for _, company in ipairs(army.companies) do
        if company.team == Team.PLAYER then
            if isMixed then army:pick(company)
            elseif army.picked ~= company then click(game, Groups:GetTranslation(company.leader) + Vector3(0, 1, 0)) end
            assert(army.picked == company, "a click didn't pick a company")
            click(game, Vector3(x, y, z))
        end
    end
end

-- For each battle, a function that gives the first orders, as a player might.
local BEGIN = {
    HarbourLight = function(game)
        wait(3)
        send(game, 68, 2.5, 148)
        wait(14)
    end,
    HillLight = function(game)
        local army = game.story.army
        wait(3)
        click(game, YARD)
        wait(3)
        send(game, 147, 5, 126)
        waitFor("The foot of the hill", 90, function() return #army.companies < 10 end)
        wait(5)
        send(game, 143, 11, 147, true)
        wait(8)
    end,
    RockLight = function(game)
        game.story:go()
        wait(13)
    end,
}

-- Tests an interruption of the story: moves the camera to the toy island and back.
local function leave(game)
    game.camera:approach(0)
    waitFor("The table", 30, function() return not game.map.isOpen end)
    game.story:go()
end

-- Plays a chapter until its lighthouse is lit. Tries again after a lost battle, because the outcome is partly random.
local function win(game, chapter)
    local story = game.story
    local lights = story.lights.burning
    waitFor(chapter, 60, function() return story.chapters[story.number] == chapter and game.map.isOpen end)
    for attempt = 1, TRIES do
        BEGIN[chapter](game)
        if attempt == 1 then screenshot(chapter) end
        local hasLeft = false
        for i = 1, PATIENCE do
            if story.hasLost or story.lights.burning > lights then break end
            if i % 10 == 1 then story:go() end
            wait(1)
            if not hasLeft and story.instruction:find("BEARER") then
                hasLeft = true
                leave(game)
            end
        end
        if story.lights.burning > lights then return end
        assert(story.hasLost, chapter .. " never ended")
        story:go()
        wait(1)
    end
    error(chapter .. " was lost each time")
end

-- Loses the last battle on purpose, by attacking without the drummer's company. Then checks that the chapter starts
-- again, and that the lighthouses of the earlier chapters are still lit.
local function lose(game)
    local story = game.story
    local army = story.army
    waitFor("The last garrison", 60, function() return story.number == 4 and army:has(Team.ENEMY) end)
    waitFor("A defeat", TRIES * PATIENCE, function()
        if not army:has(Team.ENEMY) then story:open(story.number) end
        for _, company in ipairs(army.companies) do
            local isOurs = company.team == Team.PLAYER and company ~= army.drum
            if isOurs and story.pin.place and not company.stops[1] and not Fight.isOn(company) then
                army:pick(company)
                game.map:click(story.pin.place, true)
            end
        end
        return story.hasLost
    end)
    wait(1)
    story:go()
    wait(1)
    local isBack = story.number == 4 and story.lights.burning == 2 and army:has(Team.PLAYER)
    assert(isBack, "a defeat didn't lead back to the last light")
end

-- Starts the third chapter again, which must remove the old workshop, so that the player can build another one.
local function retry(game)
    local story, town = game.story, game.town
    story:open(3)
    waitFor("The town", 30, function() return game.map.isOpen and town.carried end)
    wait(3)
    click(game, YARD)
    waitFor("Another workshop", 5, function() return #town.houses == 1 and not town.carried end)
end

local function play(game)
    local story = game.story
    story:agree()
    win(game, "HarbourLight")
    win(game, "HillLight")
    lose(game)
    win(game, "RockLight")
    waitFor("The end of the story", 60, function() return story.number == #story.chapters end)
    wait(5)
    screenshot("End")
end

return function(game)
    Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(HURRY)
    while Engine.SceneObject.Find("_Prelude") do coroutine.yield() end -- until the start screen has faded out
    wait(2)
    local starts = Preferences.GetInt("toured")
    Preferences.SetInt("toured", (starts + 1) % 3)
    if starts == 0 then
        screenshot("Landing")
        cross(game)
        try(game)
        play(game)
        retry(game)
        Norq.Framework.Restart() -- in the middle of a chapter
    elseif starts == 1 then
        assert(game.story.lights.burning == 3, "progress was lost")
        cross(game)
        for _ = 1, 2 do game.menu:startAgain() end
    else
        assert(game.story.number == 1, "the story didn't start again")
        Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(1)
        wait(1)
        Norq.Platform.Quit()
    end
end
