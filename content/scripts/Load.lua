-- Finds something in the content, as in load("units/Archer", Norq.UnitData). A misspelt name is told here, and not
-- where the thing is missed.
local archives = Norq.Framework.Archives

return function(name, kind)
    return archives:Get(archives:Load(name), kind or Engine.Object) or error("there is no " .. name, 2)
end
