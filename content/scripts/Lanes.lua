-- Two blocks of tin soldiers, for whoever chooses the tool: they change sides, through each other and round a statue of slate. A click sends them back.
local Groups, Soldier = Norq.Gameplay.UnitGroup, Norq.SoldierUnit
local Team, Vector3, Quaternion, colors = Norq.ArcadeTeam, Engine.Vector3, Engine.Quaternion, require("Colors")

local X, HEIGHT, Z, LIMIT = 148, 2.5, 199, 201 -- the statue's place, and how far north they may come
local FILES, RANKS, GAP, AWAY = 9, 12, 1.7, 10 -- a block's, how far men stand from each other, and a block from the statue
local STEP, SECONDS = 1, 90 -- soldiers look for their places while their group marches, so it goes a little forward meanwhile
local SLATE = Engine.Color(0.3, 0.33, 0.42, 1)

return function(map)
    local archives = Norq.Framework.Archives
    local data = archives:Get(archives:Load("units/Swordsman"), Norq.UnitData)
    local leader, men, side, wait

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
        leader, men, side, wait = Groups:Create(Vector3(X, HEIGHT, Z), Quaternion.identity, "Lanes"), {}, 1, 2
        for i = 0, 2 * FILES * RANKS - 1 do
            local half = i % 2 * 2 - 1
            local man = Soldier.Create(leader, data, colors[half < 0 and Team.PLAYER or Team.ENEMY], false, 10)
            men[man] = Vector3(half * AWAY + (i // 2 % FILES - (FILES - 1) / 2) * GAP, 0, (i // 2 // FILES - (RANKS - 1) / 2) * GAP)
        end
        Groups:SetPlacement(leader, Soldier.Create(leader, data, SLATE, false, 0, 3.5), false, Vector3(0, 0, 0))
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

    map:tool("LANES", { view = { X, Z, 3 }, isOnField = true, click = change, choose = function(isChosen)
        if isChosen then gather() else dismiss() end
    end })

    return function()
        if not leader or not wait then return end
        wait = wait - Engine.Time.deltaTime
        if wait < 0 then change() end
    end
end
