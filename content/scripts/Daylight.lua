-- Sets the time of day by the number of burning lights: with each one, table/Night moves sun and sky closer to the day.
local PACE, LIGHTS = 0.3, 3 -- speed in lights per second; number of lights

return function(map, lights)
    local hour, isOpen = lights.burning, nil
    return function()
        if hour == lights.burning and isOpen == map.isOpen then return end
        local step = PACE * Engine.Time.deltaTime
        hour, isOpen = hour + math.min(math.max(lights.burning - hour, -step), step), map.isOpen
        -- The table and the land each have a sun, which loses its time of day while it is inactive.
        local place = isOpen and map.land or map.table
        place.transform:Find("Sun"):GetComponent(Engine.Animator):Play("Hour", 0, hour / LIGHTS)
    end
end
