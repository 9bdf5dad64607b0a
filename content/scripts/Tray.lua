-- The panel in which the player chooses the colour of the toy soldiers and of the player's companies. It also has a
-- switch and a slider for the toy soldiers' march.
local Color, UI, Preferences = Engine.Color, Engine.UI, Engine.Preferences
local colors = require("Colors")

local PAINTS = loadblt("Tables.Paints")

local function color(hex)
    local number = tonumber(hex, 16)
    return Color((number >> 16) / 255, (number >> 8 & 255) / 255, (number & 255) / 255, 1)
end

-- `tin` is the object from Table.lua that moves the toy soldiers. `click` is a function that plays a sound.
return function(tray, tin, click)
    local material = tin.soldiers[1]:GetComponent(Engine.Renderer).sharedMaterial
    local panel = tray:Find("Panel")
    require("Fold")(tray, click)
    local switch = panel:Find("Switch"):GetComponent(UI.Toggle)
    local speed = panel:Find("Speed"):GetComponent(UI.Slider)
    local function pace() tin.pace = switch.isOn and speed.value * 2.5 or 0 end
    switch.onValueChanged:AddListener(pace)
    speed.onValueChanged:AddListener(pace)
    switch.onValueChanged:AddListener(click)
    pace()

    local chosen = math.min(Preferences.GetInt("paint", 1), #PAINTS)
    local pots = panel:Find("Paints/Pots")
    local pot = pots:GetChild(0).sceneObject
    for i, pigment in ipairs(PAINTS) do
        local paint = color(pigment.color)
        local made = i == #PAINTS and pot or Engine.Object.Instantiate(pot, pots)
        made.transform:SetSiblingIndex(i - 1)
        made:GetComponent(UI.Image).color = paint
        local toggle = made:GetComponent(UI.Toggle)
        toggle.onValueChanged:AddListener(function(isOn)
            if not isOn then return end
            material:SetColor("_Color", paint)
            colors[Norq.ArcadeTeam.PLAYER] = paint
            Preferences.SetInt("paint", i)
        end)
        if i == chosen then toggle.isOn = true end
        toggle.onValueChanged:AddListener(function(isOn)
            if isOn then click() end
        end)
    end
end
