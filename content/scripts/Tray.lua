-- The tray of paints: the soldiers wear the colour of the chosen pot, and march as fast as the slider says while the switch is on.
local Color, UI, Object = Engine.Color, Engine.UI, Engine.Object

local PAINTS = {
    "2FA6A0", "E4674A", "D9C08C", "6E8F5E", "5B6770", "2F5D73", "B8545A", "E0A03C",
    "8C6BA8", "4C86C6", "A3B86C", "C98BA0", "7A5C48", "3E7D6A", "D97C5A", "46505A",
}

local function color(hex)
    local number = tonumber(hex, 16)
    return Color((number >> 16) / 255, (number >> 8 & 255) / 255, (number & 255) / 255, 1)
end

-- `motion` has a `pace`; `material` is what the soldiers wear; `click` is heard.
return function(tray, motion, material, click)
    local panel = tray:Find("Panel")
    local switch, speed = panel:Find("Switch"):GetComponent(UI.Toggle), panel:Find("Speed"):GetComponent(UI.Slider)
    local function pace() motion.pace = switch.isOn and speed.value * 2.5 or 0 end
    switch.onValueChanged:AddListener(pace)
    speed.onValueChanged:AddListener(pace)
    switch.onValueChanged:AddListener(click)
    pace()

    local pots = panel:Find("Paints/Pots")
    local pot = pots:GetChild(0).sceneObject
    for i, hex in ipairs(PAINTS) do
        local paint = color(hex)
        local made = i == #PAINTS and pot or Object.Instantiate(pot, pots)
        made.transform:SetSiblingIndex(i - 1)
        made:GetComponent(UI.Image).color = paint
        local toggle = made:GetComponent(UI.Toggle)
        toggle.onValueChanged:AddListener(function(isOn)
            if isOn then material:SetColor("_Color", paint) end
        end)
        if i == 1 then toggle.isOn = true end
        toggle.onValueChanged:AddListener(function(isOn)
            if isOn then click() end
        end)
    end
end
