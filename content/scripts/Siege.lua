-- A small siege, for whoever chooses the tool. A click before ours makes them fight their way there, one behind them calls them back; a drummer's beat quickens all
-- round him. Two platoons go up and down before the gate, chase who comes near, and go home; the gate falls after enough blows. Who stands where is authored in map/Siege.
local Groups, Team = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam
local Vector3, Object, colors = Engine.Vector3, Engine.Object, require("Colors")
local GATE, PAUSE = Vector3(147, 2.5, 190), 3 -- seconds until ranks close over their losses
local BEATS = { { Vector3(136, 0, 201), Vector3(143, 0, 199) }, { Vector3(158, 0, 201), Vector3(151, 0, 199) } }
local ASIDE = { Vector3(-4, 0, 0), Vector3(4, 0, 0) } -- of each other

return function(map)
    local archives = Norq.Framework.Archives
    local pattern, scene, gate, guards, ours, wait = archives:Get(archives:Load("map/Siege"), Engine.SceneObject)

    local function bake(parent, team)
        local groups = {}
        for i = 1, parent.childCount do
            groups[i] = Norq.ArcadeUnitGroup.Bake(parent:GetChild(0):GetComponent(Norq.ArcadeUnitGroupAuthoring), team) -- a group's object leaves its parent
            Groups:SetColor(groups[i]:GetHandle(), colors[team])
        end
        return groups
    end

    local function open()
        scene, wait = Object.Instantiate(pattern), 0
        scene.transform:SetParent(map.land.transform, true)
        gate = Norq.ArcadeUnitGroup.Bake(scene.transform:Find("Gate"):GetComponent(Norq.ArcadeBuildingAuthoring), Team.ENEMY)
        Groups:SetRadius(gate:GetHandle(), 2) -- struck from before it
        guards, ours = bake(scene.transform:Find("Guards"), Team.ENEMY), bake(scene.transform:Find("Ours"), Team.PLAYER)
        Norq.ArcadeAreaBuff.InitializeAreaBuffs(ours[3]:GetLeader(), ours[3].transform)
        ours[3]:Follow(ours[1]:GetHandle())
    end

    local function close()
        for _, groups in ipairs { guards, ours, { gate } } do
            for _, group in ipairs(groups) do Object.Destroy(group.sceneObject) end
        end
        Object.Destroy(scene)
        scene = nil
    end

    local function send(point)
        if not (ours[1]:IsAlive() or ours[2]:IsAlive()) then -- another try
            close()
            return open()
        end
        for i = 1, 2 do
            local place = point + ASIDE[i]
            if point.z < ours[i].transform.position.z then ours[i]:AttackMarch(place) else ours[i]:March(place) end
        end
    end

    map:tool("SIEGE", { view = { 147, 203, 3, -math.pi }, isOnField = true, click = send, choose = function(isChosen)
        if scene then close() end
        if isChosen then open() end
    end })

    return function()
        if not scene then return end
        wait = wait - Engine.Time.deltaTime
        if wait < 0 then
            wait = PAUSE
            for i = 1, 2 do
                if guards[i]:IsIdle() then guards[i]:Patrol(BEATS[i], 1, 3) end
                guards[i]:UpdatePlacements()
                ours[i]:UpdatePlacements()
            end
        end
        if gate:IsAlive() then return end
        local door = scene.transform:Find("Door")
        door.localPosition = Vector3(GATE.x, math.max(door.localPosition.y - 2 * Engine.Time.deltaTime, -2), GATE.z)
    end
end
