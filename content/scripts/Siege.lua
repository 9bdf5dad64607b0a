-- An interactive demo with a small siege: the player's two groups and a drummer attack a gate that two enemy groups
-- guard.
local Groups, Team = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam
local Vector3, Object = Engine.Vector3, Engine.Object
local colors, load = require("Colors"), require("Load")

local GATE = Vector3(147, 2.5, 190)
local PAUSE = 3 -- seconds until ranks close after losses
local BEATS = { { Vector3(136, 0, 201), Vector3(143, 0, 199) }, { Vector3(158, 0, 201), Vector3(151, 0, 199) } }
local ASIDE = { Vector3(-4, 0, 0), Vector3(4, 0, 0) } -- offsets of the player's two groups from the destination

return function(map)
    local pattern = load("map/Siege", Engine.SceneObject)
    local scene, gate, guards, ours
    local wait

    local function bake(parent, team)
        local groups = {}
        for i = 1, parent.childCount do
            -- Always takes the first child, because baking moves it out of its parent.
            local plan = parent:GetChild(0):GetComponent(Norq.ArcadeUnitGroupAuthoring)
            local group = Norq.ArcadeUnitGroup.Bake(plan, team)
            Groups:SetColor(group:GetHandle(), colors[team])
            groups[i] = group
        end
        return groups
    end

    local function open()
        scene, wait = Object.Instantiate(pattern), 0
        local parts = scene.transform
        parts:SetParent(map.land.transform, true)
        local plan = parts:Find("Gate"):GetComponent(Norq.ArcadeBuildingAuthoring)
        gate = Norq.ArcadeUnitGroup.Bake(plan, Team.ENEMY)
        -- Lets units attack the gate from farther away, so that they stay in front of it.
        Groups:SetRadius(gate:GetHandle(), 2)
        guards = bake(parts:Find("Guards"), Team.ENEMY)
        ours = bake(parts:Find("Ours"), Team.PLAYER)
        local drummer = ours[3]
        Norq.ArcadeAreaBuff.InitializeAreaBuffs(drummer:GetLeader(), drummer.transform)
        drummer:Follow(ours[1]:GetHandle())
    end

    local function close()
        for _, groups in ipairs { guards, ours, { gate } } do
            for _, group in ipairs(groups) do Object.Destroy(group.sceneObject) end
        end
        Object.Destroy(scene)
        scene = nil
    end

    local function send(point)
        if not (ours[1]:IsAlive() or ours[2]:IsAlive()) then -- both groups are dead: starts again
            close()
            return open()
        end
        for i = 1, 2 do
            local place = point + ASIDE[i]
            -- A click in front of the group makes it fight its way there, and a click behind the group calls it back.
            if point.z < ours[i].transform.position.z then ours[i]:AttackMarch(place) else ours[i]:March(place) end
        end
    end

    map:tool("SIEGE", {
        view = { 147, 203, 3, -math.pi }, isOnField = true,
        click = send,
        choose = function(isChosen)
            if scene then close() end
            if isChosen then open() end
        end,
    })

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
        local height = door.localPosition.y - 2 * Engine.Time.deltaTime
        door.localPosition = Vector3(GATE.x, math.max(height, -2), GATE.z)
    end
end
