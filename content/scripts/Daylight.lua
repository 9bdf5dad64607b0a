-- Sets the time of day by the number of lit lighthouses: with each of them, the animation in table/Night moves closer
-- to daylight.
local PACE, LIGHTS = 0.3, 3 -- after a lighthouse was lit, the light changes for 1 / PACE seconds; number of lighthouses

return function(map, lights)
    local hour, isOpen = lights.burning, nil
    return function()
        if hour == lights.burning and isOpen == map.isOpen then return end
        local step = PACE * Engine.Time.deltaTime
        hour, isOpen = hour + math.min(math.max(lights.burning - hour, -step), step), map.isOpen
        -- The toy island and the playable land have separate suns. A sun forgets the time of day when it is deactivated, so
        -- the time is also set when the view changes.
        local place = isOpen and map.land or map.table
        place.transform:Find("Sun"):GetComponent(Engine.Animator):Play("Hour", 0, hour / LIGHTS)
    end
end
