-- The paper box of tin figures beside the island: on each card its radius on the land, and how many seconds a blow takes.
local archives, UnitData = Norq.Framework.Archives, Norq.UnitData
local TEAL, CORAL = Engine.Vector4(0.184, 0.651, 0.627, 1), Engine.Vector4(0.894, 0.404, 0.29, 1)

return function(places)
    for i = 1, places.childCount do
        local place = places:GetChild(i - 1)
        local data = archives:Get(archives:Load("units/" .. place.name), UnitData)
        local blow = data.animation:GetAnimationTime("Attack")
        place:Find("Card/Text"):GetComponent(Text.RichText).text = string.format("r %.1f\n%s", data.Radius, blow > 0 and string.format("%.1f s", blow) or "–")
        place:Find("Figure"):GetComponent(Engine.Renderer).material:SetVector("_ColorPalette", i % 2 == 1 and TEAL or CORAL)
    end
end
