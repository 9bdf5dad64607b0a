-- An inhabitant of the island, who can wave.
local People, Animation = Norq.Gameplay.Civilians, Norq.UnitData_Animation
local Color, Quaternion = Engine.Color, Engine.Quaternion
local load = require("Load")

local KINDS = { "units/Fisher", "units/Baker" }
local COATS = {
    Color(0.914, 0.882, 0.82, 1), Color(0.36, 0.5, 0.62, 1), Color(0.83, 0.62, 0.33, 1),
    Color(0.55, 0.62, 0.45, 1), Color(0.72, 0.45, 0.42, 1),
}

local Townsperson = {}

-- Creates an inhabitant at a place. Inhabitants with consecutive numbers look different.
function Townsperson.new(place, number)
    local kind = load(KINDS[number % #KINDS + 1], Norq.UnitData)
    local mark = Engine.SceneObject("Spot")
    mark.transform:SetPositionAndRotation(place, Quaternion.Euler(0, 360 * math.random(), 0))
    local person = People:Create(mark.transform, kind, COATS[number % #COATS + 1], 255)
    Engine.Object.Destroy(mark)
    People:Fade(person, 0, 1, 0.6)
    return person
end

function Townsperson.wave(person) People:PlayAnimation(person, Animation.SKILL, Norq.UnitData_AnimationMode.ONCE) end

return Townsperson
