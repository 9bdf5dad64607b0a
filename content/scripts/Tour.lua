-- Plays the player's part, for tests and pictures: the setting "demo.script" names it. It calls the bridge, tries the settings, looks at the harbour and the land,
-- starts again, calls the bridge anew, and leaves.
local UI, Preferences = Engine.UI, Engine.Preferences

local function wait(seconds)
    local time = Engine.Time.realtimeSinceStartup + seconds
    while Engine.Time.realtimeSinceStartup < time do coroutine.yield() end
end

local function try(game)
    local card = game.menu.card
    local function choose(name) card:Find(name):GetComponent(UI.Toggle).isOn = true end
    game.menu:toggle()
    wait(0.5)
    for _, name in ipairs { "Language/cn", "Quality/0", "Quality/2", "Language/en" } do
        choose(name)
        wait(0.2)
    end
    card:Find("Music/Slider"):GetComponent(UI.Slider).value = 0.3
    game.menu:toggle()
    game.harbour:toggle()
    wait(1)
    game.harbour:toggle()
    wait(0.2)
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
    while not game.map.isOpen do coroutine.yield() end
    local tool = Engine.SceneObject.Find("Tools/Panel/CAUSEWAY"):GetComponent(UI.Toggle)
    tool.isOn = true
    game.map.chosen.click(Engine.Vector3(69, 2.5, 148))
    while Engine.SceneObject.Find("Graph/Bridge").transform.position.y < 2 do coroutine.yield() end
    tool.isOn = false
end

return function(game)
    wait(2)
    cross(game)
    if Preferences.GetInt("toured") == 0 then
        Preferences.SetInt("toured", 1)
        try(game)
        Norq.Framework.Restart()
    else
        Preferences.SetInt("toured", 0)
        Norq.Platform.Quit()
    end
end
