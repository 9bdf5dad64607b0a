-- The land that the island grows into for whoever comes close, and the tools that work on it. Only one of table and
-- land is there.
local Find, Vector3 = Engine.SceneObject.Find, Engine.Vector3
local UI, Input = Engine.UI, Engine.Input
local View, Terrain = Norq.Gameplay.Camera, Norq.Gameplay.Terrain
local load = require("Load")

local TERRAIN = 1 << 8 -- the layer that the map's ground is on
local NEAR, GONE = 16, 16.4 -- how close the eye comes to the table when the land opens, and when it closes again
local TO_LAND, MIDDLE = 20, 128
local DOUBLE = 0.4 -- seconds in which a second click on the same spot counts no more

local Map = {}
Map.__index = Map

function Map.new(lens)
    local self = setmetatable({ lens = lens, dark = lens.backgroundColor, isOpen = false }, Map)
    self.land, self.table = Find("Land"), Find("Table")
    self.paints, self.tools = Find("Tray"), Find("Tools")
    self.dissolve = require("Dissolve")(lens, Find("View").transform:Find("Past"))
    local panel = self.tools.transform:Find("Panel")
    self.pattern = panel:Find("Tool").sceneObject
    require("Fold")(self.tools.transform, function(isOpen)
        self.hasTray = isOpen
        if isOpen then return end
        for i = 0, panel.childCount - 1 do -- without the tray there is no tool either
            panel:GetChild(i):GetComponent(UI.Toggle).isOn = false
        end
    end)
    self.land:SetActive(false)
    self.tools:SetActive(false)
    local island = load("map/Island")
    Terrain:Init(island, load("map/Looks"))
    Norq.Gameplay.Nav:Init(island)
    Engine.Object.Instantiate(load("map/Edges")) -- not below the land, which comes and goes: they take a moment
    Norq.Gameplay.AreaOfInterest:Init(load("map/Areas"))
    self:show(~TERRAIN)
    return self
end

-- Layers reach the camera when it is named anew.
function Map:show(layers)
    View.CullingMask = layers
    View.Camera = nil
    View.Camera = self.lens
end

-- Cameras that come and go with the height turn the dark behind the table black.
function Map:darken() self.lens.backgroundColor = self.dark end

-- A button in the tray, with the text of this key; that of TRY_name says on the card what there is to do. `view` is
-- where the eye goes then, as for Story:look. choose(isChosen) tells when it comes and goes. One with `isOnField` needs
-- the ground on which a player builds. Of all tools only the chosen one hears of the pointer, and `usual` without one:
-- click(point) with the place on the ground, drag(point, phase) while it is dragged over it.
function Map:tool(name, tool)
    local button = Engine.Object.Instantiate(self.pattern, self.pattern.transform.parent)
    button.name = name
    button.transform:Find("text"):GetComponent(Norq.LocalizationText):Bind(name)
    button:SetActive(true)
    tool.name, tool.line = name, "TRY_" .. name
    button:GetComponent(UI.Toggle).onValueChanged:AddListener(function(isOn)
        if isOn then self.chosen = tool elseif self.chosen == tool then self.chosen = nil end
        if tool.choose then tool.choose(isOn) end
    end)
end

-- Closes the tray that is there, and with it goes whatever tool was chosen. True if it was open.
function Map:fold()
    local tray = self.isOpen and self.tools or self.paints
    local button = tray.transform:Find("Open"):GetComponent(UI.Toggle)
    local wasOpen = button.isOn
    button.isOn = false
    return wasOpen
end

function Map:isNear(away) return away < (self.isOpen and GONE or NEAR) end

-- For an eye that far from the table: how much larger the world is there, and where its middle lies.
function Map:open(away)
    local isOpen = self:isNear(away)
    if isOpen ~= self.isOpen then
        self:fold() -- a tool of the one is of no use on the other
        self.dissolve()
        self.isOpen = isOpen
        self:show(isOpen and -1 or ~TERRAIN)
        self.land:SetActive(isOpen)
        self.table:SetActive(not isOpen)
        self.paints:SetActive(not isOpen)
        self.tools:SetActive(isOpen and self.pattern.transform.parent.childCount > 1)
        local group = self.tools:GetComponent(Engine.CanvasGroup)
        group.alpha = 0
        Tweener.alphaCanvas(group, 1, 0.3)
    end
    if isOpen then return TO_LAND, MIDDLE end
    return 1, 0
end

-- The place on the ground below a point of the screen; beside the land its edge, for nobody finds a way to what lies
-- beyond.
function Map:pick(point)
    local place = Terrain:Pick(self.lens, Vector3(point.x, point.y, 0))
    local function clamp(x) return math.min(math.max(x, 1), 2 * MIDDLE - 1) end
    return Vector3(clamp(place.x), place.y, clamp(place.z))
end

function Map:click(place, isPin)
    local tool = self.chosen or self.usual
    if tool and tool.click then tool.click(place, isPin) end
end

-- Of the fingers that brought the eye closer none has clicked, also if it rested.
function Map:OnTouch(touch)
    if not self.isOpen or self.isPinched or touch.phase ~= Engine.TouchPhase.Ended then return end
    local last, at = self.touched, touch.position
    local now = { x = at.x, y = at.y, time = Engine.Time.realtimeSinceStartup }
    self.touched = now
    local isDouble = last and now.time - last.time < DOUBLE and (now.x - last.x) ^ 2 + (now.y - last.y) ^ 2 < 100
    if not isDouble then self:click(self:pick(at)) end
end

-- What a tool carries follows a mouse, also while no button is down.
function Map:advance()
    local tool, last, at = self.chosen or self.usual, self.mouse, Input.mousePosition
    self.mouse = at
    local hasMoved = last and (at.x ~= last.x or at.y ~= last.y)
    if hasMoved and tool and tool.carry then tool.carry(self:pick(at)) end
end

-- True when a tool takes it.
function Map:drag(touch)
    local tool = self.chosen or self.usual
    if not self.isOpen or not (tool and tool.drag) then return false end
    tool.drag(self:pick(touch.position), touch.phase)
    return true
end

return Map
