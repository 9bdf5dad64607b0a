-- A small siege, for whoever chooses the tool: a click sends ours there, led by a drummer whose beat quickens all round him. Two platoons go up and down before the
-- gate, chase who comes near, and go home; the gate falls after enough blows. Who stands where is authored in map/Siege.
local Groups, Team, Vector3, Color, Object = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam, Engine.Vector3, Engine.Color, Engine.Object
local TEAL, CORAL = Color(0.184, 0.651, 0.627, 1), Color(0.894, 0.404, 0.29, 1)
local PAUSE = 3 -- seconds until ranks close over their losses
local BEATS = { { Vector3(130, 0, 197), Vector3(143, 0, 195) }, { Vector3(164, 0, 197), Vector3(151, 0, 195) } }

return function(map, camera)
    local archives = Norq.Framework.Archives
    local pattern, scene, gate, groups, ours = archives:Get(archives:Load("map/Siege"), Engine.SceneObject), nil, nil, {}, {}

    local function bake(parent, team, color)
        local list = {}
        for i = 1, parent.childCount do
            list[i] = Norq.ArcadeUnitGroup.Bake(parent:GetChild(0):GetComponent(Norq.ArcadeUnitGroupAuthoring), team) -- a group's object leaves its parent
            Groups:SetColor(list[i]:GetHandle(), color)
            groups[#groups + 1] = list[i]
        end
        return list
    end

    map:tool("SIEGE", function(point)
        for _, group in ipairs(ours) do group:AttackMarch(point) end
    end, nil, function(isChosen)
        for _, group in ipairs(groups) do Object.Destroy(group.sceneObject) end
        if scene then Object.Destroy(scene) end
        scene, gate, groups, ours = nil, nil, {}, {}
        if not isChosen then return end
        scene = Object.Instantiate(pattern)
        scene.transform:SetParent(map.land.transform, true)
        gate = Norq.ArcadeUnitGroup.Bake(scene.transform:Find("Gate"):GetComponent(Norq.ArcadeBuildingAuthoring), Team.ENEMY)
        groups[1] = gate
        for i, guards in ipairs(bake(scene.transform:Find("Guards"), Team.ENEMY, CORAL)) do guards:Patrol(BEATS[i], 1, 3) end
        ours = bake(scene.transform:Find("Ours"), Team.PLAYER, TEAL)
        Norq.ArcadeAreaBuff.InitializeAreaBuffs(ours[3]:GetLeader(), ours[3].transform)
        local wish = camera.wish
        wish.x, wish.z, wish.away, wish.turn = (147 - 128) / 20, (200 - 128) / 20, 3, 0
    end)

    local wait = 0
    return function()
        if not gate then return end
        wait = wait - Engine.Time.deltaTime
        if wait < 0 then
            wait = PAUSE
            for i = 2, #groups do
                if groups[i]:IsAlive() then groups[i]:UpdatePlacements() end
            end
        end
        if gate:IsAlive() then return end
        local door = scene.transform:Find("Door")
        door.localPosition = Vector3(147, math.max(door.localPosition.y - 2 * Engine.Time.deltaTime, -2), 190)
    end
end
