-- Plays the player's part, for tests and pictures: the setting "demo.script" names it. It looks around, tries the settings and starts again.
local UI = Engine.UI

local function wait(seconds)
    local time = Engine.Time.realtimeSinceStartup + seconds
    while Engine.Time.realtimeSinceStartup < time do coroutine.yield() end
end

return function(game)
    local card, camera = game.menu.card, game.camera
    wait(2)
    game.menu:toggle()
    wait(1)
    card:Find("Language/cn"):GetComponent(UI.Toggle).isOn = true
    card:Find("Quality/0"):GetComponent(UI.Toggle).isOn = true
    card:Find("Music/Slider"):GetComponent(UI.Slider).value = 0.3
    wait(2)
    card:Find("Language/en"):GetComponent(UI.Toggle).isOn = true
    card:Find("Quality/2"):GetComponent(UI.Toggle).isOn = true
    game.menu:toggle()
    camera:zoom(0.4)
    camera.wish.turn = 2
    wait(3)
    Norq.Framework.Restart()
end
