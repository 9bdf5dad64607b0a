-- Two blocks of tin soldiers, for whoever chooses the tool: they change sides, through each other and round a statue of
-- slate. A click sends them back.
local Groups, Soldier = Norq.Gameplay.UnitGroup, Norq.SoldierUnit
local Team, Vector3 = Norq.ArcadeTeam, Engine.Vector3
local colors, load = require("Colors"), require("Load")

local X, HEIGHT, Z = 148, 2.5, 199 -- the statue's place
local LIMIT = 201 -- how far north they may come
local FILES, RANKS = 9, 12 -- of a block
local GAP, AWAY = 1.7, 10 -- how far men stand from each other, and a block from the statue
-- Soldiers look for their places while their group marches, so it goes a little forward meanwhile.
local STEP, SECONDS = 1, 90
local SLATE = Engine.Color(0.3, 0.33, 0.42, 1)

return function(map)
    local data = load("units/Swordsman", Norq.UnitData)
    local leader, men -- and where each of them stands
    local side, wait

    local function place()
        for man, at in pairs(men) do Groups:SetPlacement(leader, man, false, Vector3(at.x * side, 0, at.z)) end
    end

    local function dismiss()
        if not leader then return end
        Groups:Remove(leader)
        leader = nil
    end

    -- Of one group, since soldiers make way for their own. The low batch goes first, so nobody moves the statue.
    local function gather()
        dismiss()
        leader, men = Groups:Create(Vector3(X, HEIGHT, Z), Engine.Quaternion.identity, "Lanes"), {}
        side, wait = 1, 2
        for i = 0, 2 * FILES * RANKS - 1 do
            local half = i % 2 * 2 - 1
            local man = Soldier.Create(leader, data, colors[half < 0 and Team.PLAYER or Team.ENEMY], false, 10)
            local file, rank = i // 2 % FILES - (FILES - 1) / 2, i // 2 // FILES - (RANKS - 1) / 2
            men[man] = Vector3(half * AWAY + file * GAP, 0, rank * GAP)
        end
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
