-- Lets the button below a screen's panel open and close the panel, and calls `onFold(isOpen)` each time.
return function(screen, onFold)
    local group = screen:Find("Panel"):GetComponent(Engine.CanvasGroup)
    screen:Find("Open"):GetComponent(Engine.UI.Toggle).onValueChanged:AddListener(function(isOpen)
        group.alpha, group.blocksRaycasts = isOpen and 1 or 0, isOpen
        onFold(isOpen)
    end)
end
