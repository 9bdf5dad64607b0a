-- The first script. The program calls the function that it returns once the content is ready, with the framework's
-- object and the start screen. Behind that screen it lays the table, then takes the screen away.
local Framework, Status = Norq.Framework, Norq.PreludeContextStatus
local archives = Framework.Archives
local SCENE, GAME = "table/Table", "Game" -- what opens, and the script that leads it
local REPAIR = -1 -- like any number that is no status

-- Shows a part of the whole progress while something loads.
local function wait(screen, loading, from, to)
    while loading:MoveNext() do
        screen:UpdateProgress(from + (to - from) * loading.Current)
        coroutine.yield()
    end
end

local function open(screen)
    screen:ResetAnchor(1, true)
    Framework.Localization:SetLocale(Norq.Envs.Lan) -- texts read it when they appear
    local request = archives:LoadAsync(SCENE)
    wait(screen, request, 0, 0.6)
    wait(screen, archives:LoadSceneAsync(request.Handle, true), 0.6, 1)
    archives:SetActiveScene(request.Handle)

    local game = require(GAME)()
    screen:Finish(Status.SUCCESS)
    coroutine.yield() -- the start-up reads that once a frame

    local group = screen.transform.sceneObject:AddComponent(Engine.CanvasGroup)
    Tweener.alphaCanvas(group, 0, 0.8):setIgnoreTimeScale(true) -- the game may begin with a pause
    screen:StopBGM()
    game:begin()
    Tweener.delayedCall(0.8, function() screen:ClearPrelude() end):setIgnoreTimeScale(true)
end

-- When the opening fails, files may be broken: a repair is asked for, once. After that the program tells the player.
return function(root, screen)
    if problem then error(problem) end
    local steps, opening = root:AddComponent(Norq.Lua.Behaviour), coroutine.create(open)
    steps:Attach {
        Update = function()
            local isFine, result = coroutine.resume(opening, screen)
            if not isFine then
                problem = debug.traceback(opening, tostring(result))
                print(problem)
                screen:Finish(REPAIR)
            end
            if coroutine.status(opening) == "dead" then Engine.Object.Destroy(steps) end
        end,
    }
end
