-- The night ends with its lights: each that burns brings sun and sky nearer to the day, as table/Night has it.
local PACE, LIGHTS = 0.3, 3 -- lights a second; all of them

return function(map, lights)
    local hour, isOpen = lights.burning, nil
    return function()
        if hour == lights.burning and isOpen == map.isOpen then return end
        local step = PACE * Engine.Time.deltaTime
        hour, isOpen = hour + math.min(math.max(lights.burning - hour, -step), step), map.isOpen
        local place = isOpen and map.land or map.table -- each has a sun, which forgets the hour while it is off
        place.transform:Find("Sun"):GetComponent(Engine.Animator):Play("Hour", 0, hour / LIGHTS)
    end
end
