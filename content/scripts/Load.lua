-- Loads an asset, for example load("units/Archer", Norq.UnitData). A misspelt name causes an error here, not where the
-- asset is needed.
local archives = Norq.Framework.Archives

return function(name, kind)
    return archives:Get(archives:Load(name), kind or Engine.Object) or error("there is no " .. name, 2)
end
