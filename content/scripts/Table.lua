-- Moves the toys on the table: soldiers march around the island, and boats sail around the coast.
local Find, Time = Engine.SceneObject.Find, Engine.Time
local Vector3, Quaternion = Engine.Vector3, Engine.Quaternion
local sin, cos, abs, deg, pi = math.sin, math.cos, math.abs, math.deg, math.pi

-- Returns the coast's distance from the island's centre at an angle, as a multiple of its average.
local function coast(angle)
    return 1 + 0.11 * sin(2 * angle + 1) + 0.07 * sin(3 * angle + 2.1) + 0.035 * sin(7 * angle)
end

local function place(transform, angle, reach, height, turn)
    local at = Vector3(sin(angle) * reach, height, cos(angle) * reach)
    transform:SetPositionAndRotation(at, Quaternion.Euler(0, deg(turn), 0))
end

local function children(name)
    local list, parent = {}, Find(name).transform
    for i = 1, parent.childCount do list[i] = parent:GetChild(i - 1) end
    return list
end

local Table = {}
Table.__index = Table

function Table.new(sounds)
    local self = setmetatable({ sounds = sounds, time = 0, walked = 0, pace = 1, steps = {} }, Table)
    self.soldiers, self.boats = children("March"), children("Boats")
    return self
end

function Table:advance()
    self.time = self.time + Time.deltaTime
    self.walked = self.walked + Time.deltaTime * self.pace
    self:march()
    self:sail()
end

-- Moves the soldiers along the edge of the island's meadow, three side by side.
function Table:march()
    for i, soldier in ipairs(self.soldiers) do
        local row, file = (i - 1) // 3, (i - 1) % 3
        local steps = (self.walked * 5 + row) // pi
        if file == 0 and row % 3 == 0 and steps ~= self.steps[row] then
            if self.steps[row] then self.sounds.step() end
            self.steps[row] = steps
        end
        local angle = 3.55 + self.walked * 0.06 - row * 0.095
        local reach = (0.8 + file * 0.065) * 4.1 * coast(angle - 0.12)
        place(soldier, angle, reach, 0.5 + 0.05 * abs(sin(self.walked * 5 + row)), angle)
    end
end

function Table:sail()
    for i, boat in ipairs(self.boats) do
        local angle = (i - 1) * 2.3 + 2.6 - self.time * 0.05
        place(boat, angle, 6.5 + 0.2 * (i - 2), 0.1 + 0.02 * sin(self.time * 1.7 + i - 1), angle - pi / 2)
    end
end

return Table
