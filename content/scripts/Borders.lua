-- Shows the borders of the island's six regions. Also adds an interactive demo: a click on a region gives it to the
-- other team, and the territory of a town grows.
local Areas, Contours = Norq.Gameplay.AreaOfInterest, Norq.Framework.WonderChunkContour
local Vector2 = Engine.Vector2
local Ground, load = require("Ground"), require("Load")

local REGIONS = 6
local HILL = 2 -- the region with a lighthouse in its centre, so that its name must be placed beside it
local ABOVE = Engine.Vector3(0, 9, 0) -- offset of the regions' names from the ground, so that roofs don't hide them
local TOWN, REACH = { x = 34, z = 56 }, 5 -- the town's centre and radius in plots
local PLOT, PACE = 3, 0.3 -- a plot's size, and seconds until the town takes the next one

-- Whether a plot is low enough to belong to the town. Higher ground would hide the town's outline.
local function isMeadow(x, z)
    for i = 0, 3 do
        local right, ahead = x - 0.2 + i % 2 * 1.4, z - 0.2 + i // 2 * 1.4
        if Ground.height(right * PLOT, ahead * PLOT) > 3 then return false end
    end
    return true
end

-- Returns the town's plots from the centre outwards, in a slightly irregular order.
local function plots()
    local list = {}
    for x = -REACH, REACH do
        for z = -REACH, REACH do
            local away = (x * x + z * z) ^ 0.5 + 1.5 * math.abs(math.sin(x * 5 + z * 3))
            local plot = { x = TOWN.x + x, z = TOWN.z + z, away = away }
            if away < REACH and isMeadow(plot.x, plot.z) then list[#list + 1] = plot end
        end
    end
    table.sort(list, function(a, b) return a.away < b.away end)
    return list
end

return function(map, signs)
    local sides, names, ring = {}, signs:Find("Names"), signs:Find("Ring")
    map.sides = sides
    local town, list = signs:Find("Plots"):GetComponent(Norq.Orvane.TerritoryRenderer), plots()
    local isChosen, isShown, territory, taken, wait = false, nil, nil, 0, 0

    Contours:Init(load("map/Areas"), load("map/Borders"))
    for side = 1, 2 do Contours:SetMarkColor(side, side - 1) end
    for id = 1, REGIONS do
        local bounds = Areas:GetWonderBounds(Areas:GetWonderAOIKey(id))
        local x, z = bounds.x + bounds.width / 2, bounds.y + bounds.height / 2
        sides[id] = Areas:GetCountry(Vector2(x, z))
        Contours:SetMark(id, sides[id])
        local name = Engine.Object.Instantiate(names:GetChild(0).sceneObject, names)
        name:SetActive(true)
        if id == HILL then z = bounds.y + bounds.height * 0.2 end
        name.transform.position = Ground.at(x, z) + ABOVE
        name:GetComponent(Norq.LocalizationText):Bind("REGION_" .. id)
    end
    town:SetSizePerArea(PLOT, PLOT):SetLineWidth(0.5)
    ring:GetComponent(Norq.TileCircle):Refresh()

    local function show(isOn)
        isChosen = isOn
        names.sceneObject:SetActive(isOn)
        ring.sceneObject:SetActive(isOn)
        town.sceneObject:SetActive(isOn)
    end
    show(false)

    function map:give(id, side)
        sides[id] = side
        Contours:SetMark(id, side)
    end

    map:tool("BORDERS", { view = { 120, 138, 8, 0, 60 }, choose = show, click = function(at)
        local id = Areas:GetArea(Vector2(at.x, at.z))
        if sides[id] then map:give(id, 3 - sides[id]) end
    end })

    return function()
        local now = map.isOpen and (isChosen and "ALL" or "BY_LEVEL") or "NONE"
        if now ~= isShown then
            isShown = now
            Contours.OverrideWonderChunkContourMode = Norq.WonderChunkContourMode[now]
        end
        if now ~= "ALL" then return end
        wait = wait - Engine.Time.deltaTime
        if wait > 0 then return end
        wait = PACE
        if taken == #list and territory then
            town:Remove(territory)
            territory = nil
        end
        if not territory then territory, taken = town:Add(Engine.Color(0.96, 0.8, 0.45, 1), 0), 0 end
        taken = taken + 1
        town:AddArea(territory, list[taken].x, list[taken].z)
        if taken == #list then wait = 5 end
    end
end
