-- The paper box of tin figures beside the toy island. A click on a figure opens its page in the almanac (Book.lua).
local Vector3 = Engine.Vector3
local TEAL, CORAL = Engine.Vector4(0.184, 0.651, 0.627, 1), Engine.Vector4(0.894, 0.404, 0.29, 1)

local REACH = 0.045 -- largest distance of a click from a figure's MIDDLE, as a fraction of a 16:9 view's height
local MIDDLE = Vector3(0, 0.3, 0) -- a figure's centre, relative to its position

return function(places, view, lens, book)
    for i = 1, places.childCount do
        local place = places:GetChild(i - 1)
        place:Find("Card/Text"):GetComponent(Norq.LocalizationText):Bind(place.name:upper())
        local paint = place:Find("Figure"):GetComponent(Engine.Renderer).material
        paint:SetVector("_ColorPalette", i % 2 == 1 and TEAL or CORAL)
    end
    view:Find("Area").sceneObject:AddComponent(Norq.Lua.PointerHandler):Attach { OnTouch = function(_, touch)
        if touch.phase ~= Engine.TouchPhase.Ended or not places.sceneObject.activeInHierarchy then return end
        local size, click = Norq.Platform.GetScreenSize(), touch.position
        local reach = REACH * math.min(size.y, size.x * 9 / 16)
        for i = 1, places.childCount do
            local at = lens:WorldToScreenPoint(places:GetChild(i - 1).position + MIDDLE)
            local away = (at.x - click.x) ^ 2 + (at.y - click.y) ^ 2
            if at.z > 0 and away < reach ^ 2 then return book:open(i) end
        end
    end }
end
