-- A burnt clearing in which a healer walks in a figure of eight. The ground turns green around it, and is burnt again
-- behind it.
local Vector3 = Engine.Vector3
local sin, cos = math.sin, math.cos

local PACE, REACH = 0.35, 8.5

return function(clearing)
    local healer, time = clearing:Find("Healer"), 0
    Norq.Gameplay.Terrain:CreateObstacle(clearing.position, 15) -- removes trees
    return function()
        time = time + Engine.Time.deltaTime * PACE
        local x, z, hop = sin(time) * REACH, sin(2 * time) * REACH * 0.6, math.abs(sin(time * 14)) * 0.3
        healer.localPosition = Vector3(x, 1.7 + hop, z)
        healer.localEulerAngles = Vector3(0, math.deg(math.atan(cos(time), 1.2 * cos(2 * time))), 0)
    end
end
