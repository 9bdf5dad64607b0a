-- Mist over the land that the player hasn't seen, for whoever chooses the tool: a boat goes round the island, and the mist opens before it.
-- The parts that were seen before are bits, as a game server would send them.
local Vector2Int, Vector3 = Engine.Vector2Int, Engine.Vector3
local sin, cos, pi = math.sin, math.cos, math.pi

local SIDE, CELL = 256, 8
local WAY, ROUND = 118, 90 -- how far from the middle the boat goes, and seconds for a round

-- Eight bytes of the server's own, then a bit a cell, column by column: here the town's side of the island.
local function known()
    local cells, bytes = SIDE // CELL, { 0, 0, 0, 0, 0, 0, 0, 0 }
    for i = 0, cells * cells - 1 do
        local x, z = i // cells * CELL + CELL / 2, i % cells * CELL + CELL / 2
        if i % 8 == 0 then bytes[#bytes + 1] = 0 end
        if (x - 118) ^ 2 + (z - 84) ^ 2 < 44 ^ 2 then bytes[#bytes] = bytes[#bytes] | 1 << i % 8 end
    end
    return string.char(table.unpack(bytes))
end

return function(map)
    local fog, boat, time, bits = map.land.transform:Find("Fog").sceneObject, map.land.transform:Find("Boat"), 0
    map:tool("FOG", nil, nil, function(isChosen)
        fog:SetActive(isChosen)
        boat.sceneObject:SetActive(isChosen)
        if bits then return end
        bits = Norq.TerrainWarMaskBits(known(), Vector2Int(SIDE, SIDE), CELL)
        bits:Init()
    end)
    return function()
        if not fog.activeSelf then return end
        time = time + Engine.Time.deltaTime
        local angle = time * 2 * pi / ROUND
        boat.position = Vector3(SIDE / 2 - cos(angle) * WAY, -1.3, SIDE / 2 + sin(angle) * WAY)
        boat.eulerAngles = Vector3(0, angle * 180 / pi, 0)
    end
end
