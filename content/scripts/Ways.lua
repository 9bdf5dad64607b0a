-- Two clicks on the land, and a line shows how to walk from one place to the other. Every further click drops a boulder, and the line goes round it.
local Groups, Nav, Terrain = Norq.Gameplay.UnitGroup, Norq.Gameplay.Nav, Norq.Gameplay.Terrain
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3

local SECONDS, STEP, SIZE = 2, 1.5, 5 -- how long the line takes; from one of its points to the next; a boulder's width

return function(map, signs)
    local line, pattern = signs:Find("Way"):GetComponent(Engine.LineRenderer), signs:Find("Boulder").sceneObject
    local boulders, points, from, to, scout, begun = {}, {}, nil, nil, nil, nil

    local function add(at)
        points[#points + 1] = Vector3(at.x, Terrain:GetAltitude(Vector2(at.x, at.z)) + 0.5, at.z)
        line.positionCount = #points
        for i, point in ipairs(points) do line:SetPosition(i - 1, point) end
    end

    local function stop()
        if scout then Groups:Remove(scout) end
        scout, points, line.positionCount = nil, {}, 0
    end

    -- Somebody whom nobody sees runs ahead.
    local function search()
        stop()
        add(from)
        scout = Groups:Create(from, Engine.Quaternion(0, 0, 0, 1), "scout")
        begun = from
        Groups:March(scout, SECONDS, to, true)
    end

    local function drop(at)
        local body = Engine.Object.Instantiate(pattern, signs)
        body:SetActive(true)
        body.transform.position = at
        boulders[#boulders + 1] = { body = body, obstacle = Nav:CreateObstacle(Vector2(at.x, at.z), Vector2(SIZE, SIZE)) }
    end

    map:tool("WAYS", function(at)
        if not from then
            from = at
            add(at)
            return
        end
        if to then drop(at) else to = at end
        search()
    end, nil, function()
        stop()
        for _, boulder in ipairs(boulders) do
            Nav:RemoveObstacle(boulder.obstacle)
            Engine.Object.Destroy(boulder.body)
        end
        boulders, from, to = {}, nil, nil
    end)

    return function()
        if not scout then return end
        local at, last = Groups:GetTranslation(scout), points[#points]
        local isThere = Groups:IsArrive(scout)
        if isThere or (at.x - last.x) ^ 2 + (at.z - last.z) ^ 2 > STEP ^ 2 then add(at) end
        if not isThere then return end
        -- Long ways are told in parts: he asks again from where one ends, unless he got nowhere.
        if (at.x - to.x) ^ 2 + (at.z - to.z) ^ 2 > 1 and (at.x - begun.x) ^ 2 + (at.z - begun.z) ^ 2 > 1 then
            begun = at
            Groups:March(scout, SECONDS, to, true)
        else
            Groups:Remove(scout)
            scout = nil
        end
    end
end
