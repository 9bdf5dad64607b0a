-- The first script that the program runs. It returns a function that loads the first scene behind the start screen, and
-- then removes the start screen.
local Framework, Status = Norq.Framework, Norq.PreludeContextStatus
local archives = Framework.Archives
local SCENE, GAME = "table/Table", "Game" -- the first scene, and the script that controls it
local REPAIR = -1 -- any number that isn't a PreludeContextStatus asks the program to repair its files

-- Waits until something is loaded, while the progress bar moves between the fractions `from` and `to`.
local function wait(screen, loading, from, to)
    while loading:MoveNext() do
        screen:UpdateProgress(from + (to - from) * loading.Current)
        coroutine.yield()
    end
end

local function open(screen)
    screen:ResetAnchor(1, true)
    -- The language must be set before the scene is loaded, because texts are translated when they appear.
    Framework.Localization:SetLocale(Norq.Envs.Lan)
    local request = archives:LoadAsync(SCENE)
    wait(screen, request, 0, 0.6)
    wait(screen, archives:LoadSceneAsync(request.Handle, true), 0.6, 1)
    archives:SetActiveScene(request.Handle)

    local game = require(GAME)()
    screen:Finish(Status.SUCCESS)
    -- Waits for one frame before the game begins, so that the program can read the status that was just set.
    coroutine.yield()

    local group = screen.transform.sceneObject:AddComponent(Engine.CanvasGroup)
    Tweener.alphaCanvas(group, 0, 0.8):setIgnoreTimeScale(true) -- works even if the game pauses time
    screen:StopBGM()
    game:begin()
    Tweener.delayedCall(0.8, function() screen:ClearPrelude() end):setIgnoreTimeScale(true)
end

-- Loads the first scene. If that fails, asks the program to repair its files, because they may be damaged.
return function(root, screen)
    -- Loading failed before, and the repair found no damaged files. This error makes the program show an alert.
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
