-- Opens and closes a screen's panel with the button below it, and calls `onFold(isOpen)`.
return function(screen, onFold)
    local group = screen:Find("Panel"):GetComponent(Engine.CanvasGroup)
    screen:Find("Open"):GetComponent(Engine.UI.Toggle).onValueChanged:AddListener(function(isOpen)
        group.alpha, group.blocksRaycasts = isOpen and 1 or 0, isOpen
        onFold(isOpen)
    end)
end
