-- A bearer with a light, for whoever chooses the tool: a click sends him. The scene's own events do the rest; here stands how fast lanterns spring up.
local Object, Vector3, Time, Terrain = Engine.Object, Engine.Vector3, Engine.Time, Norq.Gameplay.Terrain

local PACE, PAUSE = 9, 0.12 -- units a second; seconds between two lanterns
local DEPTH = -1 -- of water that he won't enter

-- Made once for a scene: each run begins with OnEnter.
local function lanterns(director)
    local rule = {}
    function rule:OnEnter(count)
        self.left, self.wait = count, 0
        return true
    end
    function rule:OnExecute()
        self.wait = self.wait - Time.deltaTime
        if self.wait < 0 then
            self.left, self.wait = self.left - 1, PAUSE
            director:Fire("lantern")
        end
        return self.left > 0
    end
    return rule
end

return function(map, camera)
    local archives = Norq.Framework.Archives
    local pattern = archives:Get(archives:Load("map/Causeway"), Engine.SceneObject)
    local scene, bearer, bridge, goal

    map:tool("CAUSEWAY", function(point) goal = point end, nil, function(isChosen)
        if scene then Object.Destroy(scene) end
        scene, goal = nil, nil
        if not isChosen then return end
        scene = Object.Instantiate(pattern)
        scene.transform:SetParent(map.land.transform, true)
        scene:GetComponentInChildren(Norq.TileCircle):Refresh()
        bearer, bridge = scene.transform:Find("Bearer"), scene.transform:Find("Graph/Bridge")
        local director = scene.transform:Find("Graph"):GetComponent(Norq.Arcade.Director)
        director:RegisterActionHandler("lanterns", function() return lanterns(director) end)
        local wish = camera.wish
        wish.x, wish.z, wish.away, wish.turn = (60 - 128) / 20, (147 - 128) / 20, 2.7, -0.3
    end)

    -- The bridge carries him while it is there.
    local function height(x, z)
        local ground = Terrain:GetAltitude(Engine.Vector2(x, z))
        local deck = bridge.position
        if math.abs(x - deck.x) < 9.5 and math.abs(z - deck.z) < 1.5 then return math.max(ground, deck.y + 0.5) end
        return ground
    end

    return function()
        if not scene then return end
        local at = bearer.position
        if goal then
            local x, z = goal.x - at.x, goal.z - at.z
            local way = (x * x + z * z) ^ 0.5
            local part = math.min(PACE * Time.deltaTime / math.max(way, 0.001), 1)
            local nextX, nextZ = at.x + x * part, at.z + z * part
            bearer.localEulerAngles = Vector3(0, math.deg(math.atan(x, z)), 0)
            if way < 0.05 or height(nextX, nextZ) < math.min(DEPTH, at.y) then goal = nil else at.x, at.z = nextX, nextZ end
        end
        at.y = height(at.x, at.z)
        bearer.position = at
    end
end
