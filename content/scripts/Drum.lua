-- The player's drummer protects companies around it: hits count less against them. They get shields, and a ring shows
-- the drum's range.
local Groups, Team = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam
local away = require("Ground").away

local RANGE = 14 -- the drum's range
local WEIGHT = 0.5 -- how much a hit counts against a company that hears it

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
