-- Plays the player's part, for tests and pictures: the setting "demo.script" names it. It calls the bridge, tries the
-- settings, plays the story as far as it goes, loses a battle on the way, finds all lights burning after a restart,
-- puts them out, and leaves. When something isn't as it must be, it says what, and the game ends with a failure.
local Groups = Norq.Gameplay.UnitGroup
local Team = Norq.ArcadeTeam
local Fight = require("Fight")
local Preferences = Engine.Preferences
local Vector3 = Engine.Vector3
local UI = Engine.UI

local HURRY = 20 -- one frame in so many is drawn, since nobody looks
local PATIENCE, TRIES = 300, 5 -- seconds for a battle, and how often one is fought that may be lost
local YARD = Vector3(142, 2.5, 192) -- where a workshop finds room

local function picture(name)
    Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(1)
    for _ = 1, 15 do coroutine.yield() end -- until fog and shadows have caught up
    Norq.Platform.TakeScreenshotToAlbum("", name, nil)
    coroutine.yield()
    coroutine.yield()
    Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(HURRY)
end

-- In the game's time, which may run faster than the clock.
local function wait(seconds)
    while seconds > 0 do
        coroutine.yield()
        seconds = seconds - Engine.Time.deltaTime
    end
end

local function reach(goal, seconds, isReached)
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
    game.camera.wish.turn = 2
    wait(1)
end

-- Sends the bearer to the shore, and stays until the bridge has risen for him.
local function cross(game)
    game.camera.wish.away = 12
    game.camera.pace = 9
    reach("The land", 30, function() return game.map.isOpen end)
    local tool = Engine.SceneObject.Find("Tools/Panel/CAUSEWAY"):GetComponent(UI.Toggle)
    tool.isOn = true
    game.map.chosen.click(Vector3(69, 2.5, 148))
    reach("The bridge", 30, function() return Engine.SceneObject.Find("Graph/Bridge").transform.position.y >= 2 end)
    tool.isOn = false
end

-- As a click on that place of the land, and never the second half of a double one, however fast the game runs.
local function click(game, point)
    game.map.touched = nil
    game.map:OnTouch { phase = Engine.TouchPhase.Ended, position = game.map.lens:WorldToScreenPoint(point) }
end

-- Sends all our companies to a place, by clicks unless they stand among each other.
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

-- Each begins its battle as a player might.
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
        reach("The foot of the hill", 90, function() return #army.companies < 10 end)
        wait(5)
        send(game, 143, 11, 147, true)
        wait(8)
    end,
    RockLight = function(game)
        game.story:go()
        wait(13)
    end,
}

-- Who looks at the table just when the light is brought finds its bearer still on his way.
local function leave(game)
    game.camera:approach(0)
    reach("The table", 30, function() return not game.map.isOpen end)
    game.story:go()
end

-- Sends those who stand about after the pin, until the chapter's lamp turns. Battles have their dice: one that was lost
-- is fought again.
local function win(game, chapter)
    local story = game.story
    local lights = story.lights.burning
    reach(chapter, 60, function() return story.chapters[story.number] == chapter and game.map.isOpen end)
    for _ = 1, TRIES do
        BEGIN[chapter](game)
        picture(chapter)
        local hasLeft = false
        for i = 1, PATIENCE do
            if story.hasLost or story.lights.burning > lights then break end
            if i % 10 == 1 then story:go() end
            wait(1)
            if not hasLeft and story.told:find("BEARER") then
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

-- The last garrison beats whoever leaves the drummer behind, unless he is lucky, and the night goes on from the light
-- before.
local function lose(game)
    local story = game.story
    local army = story.army
    reach("The last garrison", 60, function() return story.number == 4 and army:has(Team.ENEMY) end)
    reach("A defeat", TRIES * PATIENCE, function()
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

-- Whoever tries a chapter again finds his plot free again.
local function retry(game)
    local story, town = game.story, game.town
    story:open(3)
    reach("The town", 30, function() return game.map.isOpen and town.carried end)
    wait(3)
    click(game, YARD)
    reach("Another workshop", 5, function() return #town.houses == 1 and not town.carried end)
end

local function play(game)
    local story = game.story
    story:agree()
    win(game, "HarbourLight")
    win(game, "HillLight")
    lose(game)
    win(game, "RockLight")
    reach("The end of the story", 60, function() return story.number == #story.chapters end)
    wait(5)
    picture("End")
end

return function(game)
    Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(HURRY)
    while Engine.SceneObject.Find("_Prelude") do coroutine.yield() end -- it fades by the clock
    wait(2)
    local starts = Preferences.GetInt("toured")
    Preferences.SetInt("toured", (starts + 1) % 3)
    if starts == 0 then
        picture("Landing")
        cross(game)
        try(game)
        play(game)
        retry(game)
        Norq.Framework.Restart() -- in the midst of the fight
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
