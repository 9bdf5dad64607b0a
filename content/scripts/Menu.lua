-- The menu with the settings for language, quality and volume, and with a button that restarts the story.
local UI, Preferences = Engine.UI, Engine.Preferences
local Framework, Envs = Norq.Framework, Norq.Envs

local Menu = {}
Menu.__index = Menu

-- Returns the configured quality level. By default, machines without a graphics card get the lowest level, because
-- others would be too slow.
local function standardQuality()
    local wished = tonumber(Norq.Platform.GetGameConfig("quality") or "")
    local isSimple = Engine.SystemInfo.graphicsDeviceName:find("llvmpipe")
    return wished or isSimple and 0 or 2
end

function Menu.new(transform, sounds)
    local self = setmetatable({ transform = transform, click = sounds.click, volume = sounds.volume }, Menu)
    self.card = transform:Find("Card")
    transform:Find("Open"):GetComponent(UI.Button).onClick:AddListener(function()
        self.click()
        self:toggle()
    end)
    self.beside = transform:Find("Beside").sceneObject
    self.beside:GetComponent(UI.Button).onClick:AddListener(function() self:toggle() end)
    self.restart = self.card:Find("Restart")
    self.restart:GetComponent(UI.Button).onClick:AddListener(function()
        self.click()
        self:startAgain()
    end)
    self:warn(false)
    self:choose("Language", Envs.Lan, function(language)
        Envs.Lan = language
        Framework.Localization:SetLocale(language)
        self:translate()
    end)
    self:choose("Quality", tostring(Preferences.GetInt("quality", standardQuality())), function(level)
        Preferences.SetInt("quality", tonumber(level))
        Framework.AdaptiveQuality:SetLevel(tonumber(level))
    end)
    self:slide("Music", { "Music" })
    self:slide("Sound", { "Effects", "Interface" })
    return self
end

function Menu:show()
    Tweener.alphaCanvas(self.transform:GetComponent(Engine.CanvasGroup), 1, 0.8)
    Tweener.alphaCanvas(self.transform:Find("Hint"):GetComponent(Engine.CanvasGroup), 0, 0.8):setDelay(9)
end

-- Restarts the story. It takes two clicks, because the player loses all progress.
function Menu:startAgain()
    if not self.isWarned then return self:warn(true) end
    Preferences.SetString("chapter", "")
    Framework.Restart()
end

function Menu:warn(isWarned)
    self.isWarned = isWarned
    self.restart:Find("text"):GetComponent(Norq.LocalizationText):Bind(isWarned and "GOAL_SURE" or "RESTART")
end

function Menu:toggle()
    local card = self.card.sceneObject
    self:warn(false)
    self.beside:SetActive(not card.activeSelf)
    if card.activeSelf then return card:SetActive(false) end
    card:SetActive(true)
    local group = self.card:GetComponent(Engine.CanvasGroup)
    group.alpha = 0
    Tweener.alphaCanvas(group, 1, 0.2)
end

-- Texts read the language when they are activated. So the visible texts are activated again; hidden texts are
-- translated when they appear.
function Menu:translate()
    for _, name in ipairs { "Screens", "FigureBox", "Land/Signs/Names" } do
        local texts = Engine.SceneObject.Find(name)
        if texts then
            texts:SetActive(false)
            texts:SetActive(true)
        end
    end
end

-- Sets up a row of toggles, whose names are the values to choose from.
function Menu:choose(name, chosen, apply)
    local row = self.card:Find(name)
    for i = 1, row.childCount - 1 do
        local choice = row:GetChild(i)
        local toggle = choice:GetComponent(UI.Toggle)
        toggle.isOn = choice.name == chosen
        toggle.onValueChanged:AddListener(function(isOn)
            if not isOn then return end
            self.click()
            apply(choice.name)
        end)
    end
    apply(chosen)
end

function Menu:slide(name, channels)
    local slider = self.card:Find(name .. "/Slider"):GetComponent(UI.Slider)
    local function apply(volume)
        for _, channel in ipairs(channels) do self.volume(channel, volume) end
    end
    slider.value = Preferences.GetFloat("volume" .. name, 0.8)
    slider.onValueChanged:AddListener(function(volume)
        Preferences.SetFloat("volume" .. name, volume)
        apply(volume)
    end)
    apply(slider.value)
end

return Menu
