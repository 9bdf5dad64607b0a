-- The first script: the program calls the function that it returns once the content is ready.
local units = loadblt("Tables.Units")
local Roster = require("Roster")

return function()
    local roster = Roster.new(units)
    print("On the table stand " .. roster:describe() .. ".")
    return roster
end
