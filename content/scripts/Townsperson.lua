-- Somebody who lives on the island appears at that place. Neighbours by number look different.
local People, Archives, Color, SceneObject = Norq.Gameplay.Civilians, Norq.Framework.Archives, Engine.Color, Engine.SceneObject

local KINDS = { "Fisher", "Baker" }
local COATS = { Color(0.914, 0.882, 0.82, 1), Color(0.36, 0.5, 0.62, 1), Color(0.83, 0.62, 0.33, 1), Color(0.55, 0.62, 0.45, 1), Color(0.72, 0.45, 0.42, 1) }

return function(place, number)
    local mark = SceneObject("Spot")
    mark.transform:SetPositionAndRotation(place, Engine.Quaternion.Euler(0, 360 * math.random(), 0))
    local unit = People:Create(mark.transform, Archives:Get(Archives:Load("units/" .. KINDS[number % #KINDS + 1]), Norq.UnitData), COATS[number % #COATS + 1], 255)
    Engine.Object.Destroy(mark)
    People:Fade(unit, 0, 1, 0.6)
    return unit
end
