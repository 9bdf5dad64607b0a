-- Rearranges panels on narrow screens, such as a phone held upright, where they don't fit side by side.
local Find = Engine.SceneObject.Find
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3
local min = math.min

local MIN_WIDTH = 1088 -- the screen width that all panels need
local TRAY, BUTTON = 232, 104 -- width of the list of tools with its margins, and of a weapon's button with its gap
local PAGE = { x = 492, y = 556 } -- size of a page of the book, with the gap to the next page

return function(map, menu, book)
    local tools = map.tools.transform
    local caption, weapons = Find("Caption").transform:Find("Line"), tools:Find("Range")
    local list = tools:Find("Panel"):GetComponent(Engine.CanvasGroup)
    local width, height, isNarrow, isListed

    local function fitBook()
        local isUpright = height > width
        local across, down = isUpright and 1 or 2, isUpright and 2 or 1
        local left = Vector2(PAGE.x * (1 - across) / 2, PAGE.y * (down - 1) / 2)
        book.sizeDelta = Vector2(PAGE.x * across + 16, PAGE.y * down + 12)
        book.localScale = Vector3(1, 1, 1) * min(1, (width - 24) / book.sizeDelta.x, (height - 24) / book.sizeDelta.y)
        book:Find("Left").anchoredPosition, book:Find("Right").anchoredPosition = left, left * -1
    end

    return function()
        -- On narrow screens, the list of tools is hidden while the player uses a tool. Otherwise, the list would cover the
        -- part of the map that the player needs.
        local isInTheWay = isNarrow and map.chosen
        local isOpen = map.hasTray == true and not isInTheWay
        if isOpen ~= isListed then list.alpha, list.blocksRaycasts = isOpen and 1 or 0, isOpen end
        isListed = isOpen
        local now = menu:GetComponent(Engine.RectTransform).rect
        if now.width == width and now.height == height then return end
        width, height = now.width, now.height
        fitBook()
        isNarrow = width < MIN_WIDTH
        menu:Find("Title").sceneObject:SetActive(not isNarrow)
        menu:Find("Hint").anchoredPosition = Vector2(-24, isNarrow and -88 or -28)
        caption.anchoredPosition = Vector2(0, isNarrow and 196 or 120)
        tools:Find("Place").anchoredPosition = Vector2(208, isNarrow and -144 or -88)
        weapons.anchoredPosition = Vector2(isNarrow and 92 or 0, isNarrow and -144 or -88)
        weapons:GetComponent(Engine.UI.GridLayoutGroup).constraintCount = min((width - TRAY) // BUTTON, 7)
    end
end
