-- The player's drummer protects companies around it: hits do less damage to them, and shots seem to hit a shield. A
-- ring shows the drum's range.
local Groups, Team = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam
local away = require("Ground").away

local RANGE = 14 -- companies within this distance from the drummer's company are protected
local WEIGHT = 0.5 -- damage of a hit on a protected company; normal hits have 1

local Drum = {}

function Drum.beat(army)
    local ring, drum = army.drumRing, army.drum
    local isBeating = drum and not drum.isGone and Norq.Unit.IsAlive(drum.last)
    local at = isBeating and drum.group.transform.position or nil
    ring.sceneObject:SetActive(at ~= nil)
    if at then ring.position = at end
    for _, company in ipairs(army.companies) do
        local place = company.group.transform.position
        local hearsDrum = at ~= nil and company.team == Team.PLAYER and away(place, at) < RANGE
        if hearsDrum ~= company.hearsDrum then Groups:SetShield(company.leader, hearsDrum) end
        company.hearsDrum = hearsDrum
    end
end

function Drum.weigh(company) return company.hearsDrum and WEIGHT or 1 end

return Drum
