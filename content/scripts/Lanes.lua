-- An interactive demo of collision avoidance: two blocks of tin soldiers swap places, walking through each other and
-- around a statue. A click sends them back.
local Groups, Soldier = Norq.Gameplay.UnitGroup, Norq.SoldierUnit
local Team, Vector3 = Norq.ArcadeTeam, Engine.Vector3
local colors, load = require("Colors"), require("Load")

local X, HEIGHT, Z = 148, 2.5, 199 -- position of the statue
local LIMIT = 201 -- how far north the blocks may come before they start again
local FILES, RANKS = 9, 12 -- files and ranks in a block of soldiers
local GAP, AWAY = 1.7, 10 -- distance between soldiers, and from the statue to each block of soldiers
-- Distance and duration of the group's march. The group itself hardly moves, but it has to march: otherwise, its
-- soldiers wouldn't walk to their new placements.
local STEP, SECONDS = 1, 90
local SLATE = Engine.Color(0.3, 0.33, 0.42, 1)

return function(map)
    local data = load("units/Swordsman", Norq.UnitData)
    local leader, soldiers -- the group, and each soldier's placement in it
    local side, wait

    local function place()
        for soldier, at in pairs(soldiers) do Groups:SetPlacement(leader, soldier, false, Vector3(at.x * side, 0, at.z)) end
    end

    local function dismiss()
        if not leader then return end
        Groups:Remove(leader)
        leader = nil
    end

    -- Creates both blocks of soldiers and the statue between them. All belong to one group, because soldiers only avoid
    -- members of their own group.
    local function gather()
        dismiss()
        leader, soldiers = Groups:Create(Vector3(X, HEIGHT, Z), Engine.Quaternion.identity, "Lanes"), {}
        side, wait = 1, 2
        for i = 0, 2 * FILES * RANKS - 1 do
            local half = i % 2 * 2 - 1
            local soldier = Soldier.Create(leader, data, colors[half < 0 and Team.PLAYER or Team.ENEMY], false, 10)
            local file, rank = i // 2 % FILES - (FILES - 1) / 2, i // 2 // FILES - (RANKS - 1) / 2
            soldiers[soldier] = Vector3(half * AWAY + file * GAP, 0, rank * GAP)
        end
        -- Batch 0 has the highest priority, so soldiers walk around the statue instead of pushing it aside.
        local statue = Soldier.Create(leader, data, SLATE, false, 0, 3.5)
        Groups:SetPlacement(leader, statue, false, Vector3(0, 0, 0))
        place()
        Groups:UpdatePlacements(leader, true)
    end

    local function change()
        local at = Groups:GetTranslation(leader)
        if at.z > LIMIT then return gather() end
        side, wait = -side, nil
        place()
        Groups:March(leader, SECONDS, Vector3(X, HEIGHT, at.z + STEP), false)
    end

    map:tool("LANES", {
        view = { X, Z, 3 }, isOnField = true,
        click = change,
        choose = function(isChosen)
            if isChosen then gather() else dismiss() end
        end,
    })

    return function()
        if not leader or not wait then return end
        wait = wait - Engine.Time.deltaTime
        if wait < 0 then change() end
    end
end
