-- The playable land, which replaces the toy island on the table when the camera comes close. This script also manages
-- the land's tools: interactive demos that the player can choose from a list.
local Find, Vector3 = Engine.SceneObject.Find, Engine.Vector3
local UI, Input = Engine.UI, Engine.Input
local View, Terrain = Norq.Gameplay.Camera, Norq.Gameplay.Terrain
local load = require("Load")

local TERRAIN = 1 << 8 -- layer mask of the map's ground
-- Camera distances at which the view changes from the toy island to the playable land, and back. They differ, because
-- the view could otherwise flicker between both.
local NEAR, GONE = 16, 16.4
local TO_LAND, MIDDLE = 20, 128
local DOUBLE = 0.4 -- seconds in which a second click on the same spot is ignored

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
        for i = 0, panel.childCount - 1 do -- closing the list of tools also puts the chosen one away
            panel:GetChild(i):GetComponent(UI.Toggle).isOn = false
        end
    end)
    self.land:SetActive(false)
    self.tools:SetActive(false)
    local island = load("map/Island")
    Terrain:Init(island, load("map/Looks"))
    Norq.Gameplay.Nav:Init(island)
    -- Obstacles at cliffs and houses. They aren't children of the land, because activating them with it would cause a
    -- delay.
    Engine.Object.Instantiate(load("map/Edges"))
    Norq.Gameplay.AreaOfInterest:Init(load("map/Areas"))
    self:show(~TERRAIN)
    return self
end

-- Sets the layers that the camera shows. The camera system doesn't apply them immediately, but when it gets another
-- camera, so the camera is removed and assigned again.
function Map:show(layers)
    View.CullingMask = layers
    View.Camera = nil
    View.Camera = self.lens
end

-- Sets the background to its usual dark colour. Called in every frame, because the game's camera system sometimes makes
-- the background black.
function Map:darken() self.lens.backgroundColor = self.dark end

-- Adds a tool: an interactive demo that the player can choose from a list. In the text table, `name` is the key of the
-- tool's name, and "TRY_" .. name is the key of its instructions. All fields of `tool` except `view` are optional:
--   view: where the camera moves when the tool is chosen, as parameters of Story:fly
--   isOnField: whether houses and companies are hidden while the tool is chosen
--   choose(isChosen): called when the tool is chosen or put away
--   click(point): called when the player clicks the ground
--   drag(point, phase): called when the player drags the pointer over the ground
--   carry(point): called when the mouse moves, even if no button is pressed
-- While no tool is chosen, `self.usual` receives the clicks, drags and mouse movements.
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

-- Closes the current panel: on the playable land the list of tools, on the toy island the choice of colours. Closing
-- the list of tools also deselects the chosen tool. Returns whether the panel was open.
function Map:fold()
    local tray = self.isOpen and self.tools or self.paints
    local button = tray.transform:Find("Open"):GetComponent(UI.Toggle)
    local wasOpen = button.isOn
    button.isOn = false
    return wasOpen
end

function Map:isNear(away) return away < (self.isOpen and GONE or NEAR) end

-- Shows the playable land if the camera is close, otherwise the toy island. Returns the scale of the visible one, and
-- the x coordinate of its centre, which equals z.
function Map:open(away)
    local isOpen = self:isNear(away)
    if isOpen ~= self.isOpen then
        self:fold() -- the playable land and the toy island have different panels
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

-- Returns the position on the ground at a point of the screen. Positions outside the map are moved to its edge, because
-- units find no path to them.
function Map:pick(point)
    local place = Terrain:Pick(self.lens, Vector3(point.x, point.y, 0))
    local function clamp(x) return math.min(math.max(x, 1), 2 * MIDDLE - 1) end
    return Vector3(clamp(place.x), place.y, clamp(place.z))
end

function Map:click(place, isPin)
    local tool = self.chosen or self.usual
    if tool and tool.click then tool.click(place, isPin) end
end

-- Fingers that pinched don't click when they are lifted, even if one of them didn't move.
function Map:OnTouch(touch)
    if not self.isOpen or self.isPinched or touch.phase ~= Engine.TouchPhase.Ended then return end
    local last, at = self.touched, touch.position
    local now = { x = at.x, y = at.y, time = Engine.Time.realtimeSinceStartup }
    self.touched = now
    local isDouble = last and now.time - last.time < DOUBLE and (now.x - last.x) ^ 2 + (now.y - last.y) ^ 2 < 100
    if not isDouble then self:click(self:pick(at)) end
end

-- Tells the chosen tool when the mouse moves, even while no button is pressed. For example, a house then follows the
-- pointer.
function Map:advance()
    local tool, last, at = self.chosen or self.usual, self.mouse, Input.mousePosition
    self.mouse = at
    local hasMoved = last and (at.x ~= last.x or at.y ~= last.y)
    if hasMoved and tool and tool.carry then tool.carry(self:pick(at)) end
end

-- Returns whether a tool has handled the drag.
function Map:drag(touch)
    local tool = self.chosen or self.usual
    if not self.isOpen or not (tool and tool.drag) then return false end
    tool.drag(self:pick(touch.position), touch.phase)
    return true
end

return Map
