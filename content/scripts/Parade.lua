-- An interactive demo with 300 tin soldiers: groups march, drum, practise with their blades, or fade in and out like
-- ghosts. A click outlines the nearest group.
local Groups, Soldier, UnitData = Norq.Gameplay.UnitGroup, Norq.SoldierUnit, Norq.UnitData
local Vector3, Quaternion = Engine.Vector3, Engine.Quaternion
local colors, load, away = require("Colors"), require("Load"), require("Ground").away

local OURS, THEIRS = Norq.ArcadeTeam.PLAYER, Norq.ArcadeTeam.ENEMY
local ROUND = { -- corners of the march, about equally far apart, because a group starts at each
    Vector3(125, 0, 204), Vector3(137, 0, 212.5), Vector3(152, 0, 212.5),
    Vector3(165, 0, 204), Vector3(152, 0, 196), Vector3(137, 0, 196),
}
local PACE = 1.6 -- marching speed in units per second
local HAUNTING = 8 -- seconds from one appearance of the ghosts to the next
local DRUMMER = 3
local RANK = 6 -- soldiers side by side in a row of a marching group

local Parade = {}
Parade.__index = Parade

function Parade.new(map)
    local self = setmetatable({ wall = map.land.transform:Find("Wall").sceneObject, files = {} }, Parade)
    Norq.Gameplay.InitializeUnits(load("units/figures/Peg", Norq.GPUAnimationData))
    self.kinds = {}
    for i, name in ipairs { "Swordsman", "Archer", "Drummer" } do self.kinds[i] = load("units/" .. name, UnitData) end
    map:tool("PARADE", {
        view = { 145, 198, 3.8 }, isOnField = true,
        click = function(point) self:choose(point) end,
        choose = function(isChosen)
            if isChosen then self:gather() else self:dismiss() end
        end,
    })
    return self
end

-- Creates a group of soldiers at a position. They face `angle`, in degrees. `path` has the corners of their march.
function Parade:file(kind, count, team, place, angle, path)
    local leader = Groups:Create(place, Quaternion.Euler(0, angle, 0), "File")
    -- The row's number sets the drawing priority: if there are too many soldiers, the rear rows are simplified first.
    for i = 0, count - 1 do Soldier.Create(leader, self.kinds[kind], colors[team], false, i // RANK) end
    Groups:UpdatePlacementsToSquare(leader, true)
    if kind == DRUMMER then Norq.BuffEffectSystem.TryCreate("buffs/Beat", leader) end
    local file = { leader = leader, path = path, next = 1 }
    self.files[#self.files + 1] = file
    return file
end

function Parade:gather()
    for i, corner in ipairs(ROUND) do
        local next = i % #ROUND + 1
        local ahead = ROUND[next] - corner
        local angle = math.deg(math.atan(ahead.x, ahead.z))
        local file = self:file((i - 1) % 3 + 1, 36, i % 2 == 0 and THEIRS or OURS, corner, angle, ROUND)
        file.next = next
    end
    local one = self:file(1, 24, OURS, Vector3(138.5, 0, 204), 90)
    local other = self:file(1, 24, THEIRS, Vector3(151.5, 0, 204), -90)
    Groups:Attack(one.leader, other.leader)
    Groups:Attack(other.leader, one.leader)
    self:file(1, 24, THEIRS, Vector3(130, 0, 189), 90, { Vector3(145, 0, 189), Vector3(130, 0, 189) })
    self.ghosts, self.wait = self:file(2, 12, OURS, Vector3(168, 0, 194), 180), 0
    self.wall:SetActive(true)
end

function Parade:dismiss()
    for _, file in ipairs(self.files) do Groups:Remove(file.leader) end
    self.files, self.chosen = {}, nil
    self.wall:SetActive(false)
end

function Parade:choose(point)
    local nearest, best
    for _, file in ipairs(self.files) do
        local distance = away(Groups:GetTranslation(file.leader), point)
        if not best or distance < best then nearest, best = file, distance end
    end
    if self.chosen then Groups:SetOutline(self.chosen.leader, false) end
    self.chosen = nearest ~= self.chosen and nearest or nil
    if self.chosen then Groups:SetOutline(self.chosen.leader, true) end
end

-- Dissolves the soldiers one after the other, and makes them visible again.
function Parade:haunt(leader)
    Groups:SequenceRandomize(leader, 0, 2)
    Groups:SequenceDissolveFade(leader, 0, 1, 1.5)
    Groups:SequenceWaitSeconds(leader, 1)
    Groups:SequenceDissolveFade(leader, 1, 0, 1.5)
end

-- When a marching group reaches a corner of its path, sends it to the next corner.
function Parade:advance()
    if #self.files == 0 then return end
    self.wait = self.wait - Engine.Time.deltaTime
    if self.wait < 0 then
        self.wait = HAUNTING
        self:haunt(self.ghosts.leader)
    end
    for _, file in ipairs(self.files) do
        if file.path and Groups:IsArrive(file.leader) then
            local goal = file.path[file.next]
            Groups:March(file.leader, away(Groups:GetTranslation(file.leader), goal) / PACE, goal, false)
            file.next = file.next % #file.path + 1
        end
    end
end

return Parade
