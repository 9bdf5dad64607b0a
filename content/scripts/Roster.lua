-- The kinds of tin soldiers, the slowest first.
local Roster = {}
Roster.__index = Roster

function Roster.new(units)
    local kinds = {}
    for _, unit in pairs(units) do
        kinds[#kinds + 1] = unit
    end
    table.sort(kinds, function(a, b)
        return a.speed < b.speed
    end)
    return setmetatable({ kinds = kinds }, Roster)
end

function Roster:describe()
    local names = {}
    for i, unit in ipairs(self.kinds) do
        names[i] = unit.id
    end
    return table.concat(names, ", ")
end

return Roster
