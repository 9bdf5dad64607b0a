-- The level-of-detail control at the edge of the screen, with a dot for each level. A click on a dot moves the camera
-- to the distance for its level.
local View, Color, Vector3 = Norq.Gameplay.Camera, Engine.Color, Engine.Vector3

local AWAY = { [0] = 3, 5, 7.5, 10.5, 14.5 } -- camera distance for each level of detail
local STEP = 28 -- distance on the screen between the dots of two levels

return function(scale, camera)
    local name, dots = scale:Find("Name"), {}
    for level = 0, 4 do dots[level] = scale:Find(tostring(level)) end
    scale.sceneObject:AddComponent(Norq.Lua.PointerHandler):Attach { OnTouch = function(_, touch)
        if touch.phase ~= Engine.TouchPhase.Ended then return end
        local _, point = Engine.RectTransformUtility.ScreenPointToLocalPointInRectangle(scale, touch.position, nil)
        local level = math.floor(point.y / STEP + 2.5)
        camera.desired.away = AWAY[math.min(math.max(level, 0), 4)]
    end }
    local label, shown = name:Find("text"):GetComponent(Norq.LocalizationText)
    return function()
        local now, fade = View.Lod, View.CrossFade
        if now == shown and fade == 1 then return end
        for level, dot in pairs(dots) do
            local weight = level == now and fade or level == View.LastLod and 1 - fade or 0
            dot.localScale = Vector3(1, 1, 1) * (0.5 + 0.5 * weight)
            local image = dot:GetComponent(Engine.UI.Image)
            image.color = Color(0.965 - 0.78 * weight, 0.941 - 0.29 * weight, 0.894 - 0.27 * weight, 1)
        end
        if now ~= shown then label:Bind(tostring(now)) end
        name.localPosition = Vector3(name.localPosition.x, dots[now].localPosition.y, 0)
        shown = fade == 1 and now or nil
    end
end
