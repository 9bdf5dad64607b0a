-- An interactive demo that shows paths. The first two clicks choose where a path starts and ends. Each further click
-- drops a boulder, which the path avoids.
local Groups, Nav = Norq.Gameplay.UnitGroup, Norq.Gameplay.Nav
local Vector2, Object = Engine.Vector2, Engine.Object
local route = require("Roads")

local SECONDS, SIZE = 2, 5 -- seconds until the line is complete; a boulder's width
-- The path is found by a scout: an invisible group that is ordered to march, but so slowly that it hardly moves.
local SLOW, PATIENCE = 1e6, 10 -- duration of the scout's march in seconds; maximum number of frames to wait for its path

return function(map, signs)
    local line = signs:Find("Way"):GetComponent(Norq.TerrainMarchLineRenderer)
    local foundLine = signs:Find("Told"):GetComponent(Engine.LineRenderer)
    local start, pattern = signs:Find("Start"), signs:Find("Boulder").sceneObject
    local boulders, from, to = {}, nil, nil
    local scout, place, stops -- the group that finds the path, its position, and the remaining stops
    local points, frames -- the path found so far, and frames since the search began
    local fraction -- fraction of the path that the line shows

    local function forget()
        if scout then Groups:Remove(scout) end
        scout, fraction = nil, nil
        line:UpdateLineWithDistancePercent(0)
    end

    local function ask()
        frames = 0
        Groups:Idle(scout, place)
        Groups:March(scout, SLOW, stops[1], true)
    end

    local function search()
        forget()
        scout = Groups:Create(from, Engine.Quaternion.identity, "Scout")
        place, stops = from, route(from, to)
        points = { Vector2(from.x, from.z) }
        ask()
    end

    local function listen()
        frames = frames + 1
        local isFound, at, time, isPart = Groups:TryGetDestination(scout)
        if not isFound and frames < PATIENCE then return end
        local leadsOn = isFound and time > 0
        if leadsOn then
            Groups:RenderMarchLine(scout, foundLine) -- sets the line's points, from the end to the scout
            for i = foundLine.positionCount - 2, 0, -1 do
                local corner = foundLine:GetPosition(i)
                points[#points + 1] = Vector2(corner.x, corner.z)
            end
            place = at
        end
        if not (leadsOn and isPart) then table.remove(stops, 1) end -- a partial path is continued from its end
        if stops[1] then return ask() end
        forget()
        line:Setup(points)
        fraction = 0
    end

    local function drop(at)
        local body = Object.Instantiate(pattern, signs)
        body:SetActive(true)
        body.transform.position = at
        local obstacle = Nav:CreateObstacle(Vector2(at.x, at.z), Vector2(SIZE, SIZE))
        boulders[#boulders + 1] = { body = body, obstacle = obstacle }
    end

    local function click(at)
        if not from then
            from, start.position = at, at
            return start.sceneObject:SetActive(true)
        end
        if to then drop(at) else to = at end
        search()
    end

    local function clear()
        forget()
        for _, boulder in ipairs(boulders) do
            Nav:RemoveObstacle(boulder.obstacle)
            Object.Destroy(boulder.body)
        end
        boulders, from, to = {}, nil, nil
        start.sceneObject:SetActive(false)
    end

    map:tool("WAYS", { view = { 128, 126, 8 }, click = click, choose = clear })

    return function()
        if scout then listen()
        elseif fraction and fraction < 1 then
            fraction = fraction + Engine.Time.deltaTime / SECONDS
            line:UpdateLineWithDistancePercent(fraction)
        end
    end
end
