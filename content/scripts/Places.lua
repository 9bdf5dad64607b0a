-- An interactive demo with a card that says what is under the pointer, who owns it, and what else is in view.
local Areas, View, Texts = Norq.Gameplay.AreaOfInterest, Norq.Gameplay.Camera, Norq.Framework.Localization
local Vector2, RichText = Engine.Vector2, Text.RichTextUI

-- For each type of map object, the key of its name in the text table. The order is the same as in the packer's
-- IslandAreas.
local KINDS = { [0] = "VILLAGE", "HOUSE", "CIRCLE", "MONOLITH", "LIGHTHOUSE", "GALLERY", "LAMP", "BOAT" }
local SIDES = { "TEAL", "CORAL" }
local PAUSE = 0.2

local function text(key) return Texts:GetText("LC_" .. key) end

-- Returns the number of things of each type, for example "House 12, Boat 1".
local function list(things)
    local counts, parts = {}, {}
    for _, thing in ipairs(things) do counts[thing.type] = (counts[thing.type] or 0) + 1 end
    for kind = 0, #KINDS do
        if counts[kind] then parts[#parts + 1] = text(KINDS[kind]) .. " " .. counts[kind] end
    end
    return table.concat(parts, ", ")
end

return function(map, card)
    local function label(part) return card:Find(part):GetComponent(RichText) end
    local name, where, view = label("Name"), label("Where"), label("View")
    local wait = 0
    card.sceneObject:SetActive(false)
    map:tool("PLACES", { view = { 104, 166, 4 }, choose = function(isChosen) card.sceneObject:SetActive(isChosen) end })

    return function()
        wait = wait - Engine.Time.deltaTime
        if wait > 0 or not card.sceneObject.activeSelf then return end
        wait = PAUSE
        local at = map:pick(map.pointer or Engine.Input.mousePosition)
        local place = Vector2(at.x, at.z)
        local isThing, key = Areas:TryGetMapObject(place)
        local region = Areas:GetArea(place)
        name.text = text(isThing and KINDS[key.type] or region > 0 and "MEADOW" or "SHORE")
        local side = SIDES[map.sides[region]]
        where.text = region > 0 and text("REGION_" .. region) .. " · " .. text(side) or text("NOBODY")
        view.text = list(Norq.AreaOfInterestExtensions.Search(Areas, View, nil))
    end
end
