-- Who hears the drum stands longer. A ring on the ground shows how far it reaches, and shields who of ours is within.
local Groups, Team = Norq.Gameplay.UnitGroup, Norq.ArcadeTeam
local away = require("Ground").away

local HEARD = 14 -- how far away
local CHEERED = 0.5 -- what a blow is worth against one who hears it

local Drum = {}

function Drum.beat(army)
    local ring, drum = army.heard, army.drum
    local isBeating = drum and not drum.isGone and Norq.Unit.IsAlive(drum.last)
    local at = isBeating and drum.group.transform.position or nil
    ring.sceneObject:SetActive(at ~= nil)
    if at then ring.position = at end
    for _, company in ipairs(army.companies) do
        local place = company.group.transform.position
        local isCheered = at ~= nil and company.team == Team.PLAYER and away(place, at) < HEARD
        if isCheered ~= company.isCheered then Groups:SetShield(company.leader, isCheered) end
        company.isCheered = isCheered
    end
end

function Drum.weigh(company) return company.isCheered and CHEERED or 1 end

return Drum
