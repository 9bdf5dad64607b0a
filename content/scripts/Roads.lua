-- Finds paths over long distances. The engine's search gives up after a thousand cells, so long marches are divided:
-- they lead from one of the PLACES below to the next.
local Nav = Norq.Gameplay.Nav
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3
local Ground = require("Ground")
local away = Ground.away

local WIDE = 1.5 -- distance to keep from obstacles such as cliffs
local CLIFF = 2 -- with a larger difference in height, there is a cliff between two places
local BESIDE = 12 -- distance from the start or the destination to extra points around it, for detours around houses
-- Maximum distance from each point of a path to the next one. Between points that are farther apart, the engine's
-- search might choose a detour, for example through a gate.
local FAR = 48

-- Points on the island's roads. If you move a road near the hill, also change IslandForest.cs in tools/Norq.Pack, which
-- keeps the road free of trees.
local PLACES = {}
for _, at in ipairs {
    { 99, 138 }, { 88, 143 }, { 80, 160 }, { 88, 183 }, { 89, 191 }, { 100, 192 }, { 108, 192 },
    { 116, 208 }, { 155, 190 },
    { 180, 182 }, { 189, 164 }, { 190, 146 }, { 184, 130 }, { 158, 109 }, { 135, 112 },
    { 109, 112 }, { 124, 128 }, { 118, 152 }, { 124, 164 }, { 150, 127 }, { 171.5, 137 }, { 175, 152 }, { 168, 172 },
    { 124, 135 }, { 140, 148 },
    { 97, 168 }, { 109, 177 }, { 84, 179 },
    { 71, 190 }, { 203, 142 }, { 120, 84 }, { 120, 52 }, { 120, 36 },
    { 65, 159 }, { 51, 139 }, { 45.5, 115 }, { 49, 70 }, { 59, 53 }, { 90, 39 },
} do PLACES[#PLACES + 1] = Vector3(at[1], 0, at[2]) end

local function isFree(x, z) return not Nav:HasObstacle(Vector2(x, z), WIDE) end

local function isClear(a, b)
    local steps = math.ceil(away(a, b) / WIDE)
    for i = 1, steps - 1 do
        local fraction = i / steps
        if not isFree(a.x + (b.x - a.x) * fraction, a.z + (b.z - a.z) * fraction) then return false end
    end
    return true
end

-- Returns a position near `place` where a company can stand, if possible on the same side of a cliff.
local function clear(place)
    local other
    for ring = 0, 9 do
        for i = 0, ring * 6 do
            local angle = 2 * math.pi * i / math.max(ring * 6, 1)
            local x, z = place.x + 2 * ring * math.sin(angle), place.z + 2 * ring * math.cos(angle)
            local spot = isFree(x, z) and Vector3(x, place.y, z)
            if spot and Ground.step(place, spot) < CLIFF then return spot end
            other = other or spot
        end
    end
    return other or place
end

-- Adds points in a circle around `place` to the list `points`, so that paths can lead around a house near `place`.
local function surround(place, points)
    for i = 1, 8 do
        local angle = i * math.pi / 4
        local x, z = place.x + BESIDE * math.sin(angle), place.z + BESIDE * math.cos(angle)
        if isFree(x, z) then points[#points + 1] = Vector3(x, place.y, z) end
    end
end

-- Finds a path between two positions, which can be far apart. Returns the points to which a company has to march, one
-- after the other.
return function(from, to)
    from, to = clear(from), clear(to)
    local points = { from, to, table.unpack(PLACES) }
    surround(from, points)
    surround(to, points)
    -- For each point: length of the path to it, previous point on that path, and whether a shorter path may exist.
    local lengths, previous, open = { 0 }, {}, {}
    for i = 2, #points do open[i] = true end
    local at = 1
    while at ~= 2 do
        local next
        for i in pairs(open) do
            local step = away(points[at], points[i])
            local isShorter = step < FAR and lengths[at] + step < (lengths[i] or math.huge)
            if isShorter and isClear(points[at], points[i]) then lengths[i], previous[i] = lengths[at] + step, at end
            if lengths[i] and (not next or lengths[i] < lengths[next]) then next = i end
        end
        -- No path along the points reaches the destination. But the engine's own search may still find one.
        if not next then return { to } end
        open[next], at = nil, next
    end
    local path = {}
    while at ~= 1 do
        table.insert(path, 1, points[at])
        at = previous[at]
    end
    return path
end
