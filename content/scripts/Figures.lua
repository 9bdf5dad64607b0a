-- The paper box of tin figures beside the island. A click on one opens its page of the book.
local Vector3 = Engine.Vector3
local TEAL, CORAL = Engine.Vector4(0.184, 0.651, 0.627, 1), Engine.Vector4(0.894, 0.404, 0.29, 1)

local REACH, MIDDLE = 0.045, Vector3(0, 0.3, 0) -- how near a click must be, in heights of the usual picture, and to what

return function(places, view, lens, book)
    for i = 1, places.childCount do
        local place = places:GetChild(i - 1)
        place:Find("Card/Text"):GetComponent(Norq.LocalizationText):Bind(place.name:upper())
        place:Find("Figure"):GetComponent(Engine.Renderer).material:SetVector("_ColorPalette", i % 2 == 1 and TEAL or CORAL)
    end
    view:Find("Area").sceneObject:AddComponent(Norq.Lua.PointerHandler):Attach { OnTouch = function(_, touch)
        if touch.phase ~= Engine.TouchPhase.Ended or not places.sceneObject.activeInHierarchy then return end
        local size = Norq.Platform.GetScreenSize()
        local reach = REACH * math.min(size.y, size.x * 9 / 16)
        for i = 1, places.childCount do
            local at = lens:WorldToScreenPoint(places:GetChild(i - 1).position + MIDDLE)
            if at.z > 0 and (at.x - touch.position.x) ^ 2 + (at.y - touch.position.y) ^ 2 < reach ^ 2 then return book:open(i) end
        end
    end }
end
