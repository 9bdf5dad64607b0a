-- The pins that mark the story's next goal: one on the playable land, and one on the toy island, which replaces the
-- land when the camera is far away. While the goal is out of view, the land's pin waits at the screen's edge.
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3
local min, max, abs = math.min, math.max, math.abs

-- Distances that the pin keeps from the edges of the screen, so that it doesn't cover panels.
local SIDES, TRAY = 76, 252 -- from the left and right edges; from the left edge while the list of tools is open
local TOP, BOTTOM, COMPASS = 160, 62, 216 -- from the top; from the bottom, plus the card's height; from the top near the compass
local HEIGHT = 4 -- the pin's height above the ground
local HOP, PACE = 6, 4
local MIDDLE, ARROW = 44, 58 -- height of the pin's centre above its tip; distance from there to the arrow
local ASIDE = 40 -- if a panel displaces the pin by less than this, its place still counts as in view

local Pin = {}
Pin.__index = Pin

-- `onClick(place, isInSight)` is called when the player clicks the pin. `place` is where on the land the story
-- continues, and `isInSight` is whether the player can see that place.
function Pin.new(body, map, onClick)
    local self = setmetatable({ body = body, map = map, isInSight = false }, Pin)
    self.arrow, self.card = body:Find("Arrow"), body.parent:Find("Card")
    self.toy = map.table.transform:Find("Goal/Pin")
    body:GetComponent(Engine.UI.Button).onClick:AddListener(function() onClick(self.place, self.isInSight) end)
    self.surface = Engine.SceneObject.Find("View/Area/Pin").transform
    self.surface:GetComponent(Engine.UI.Button).onClick:AddListener(function() onClick(self.place, false) end)
    return self
end

-- Covers the pin on the toy island with a transparent button, so that clicks on the pin don't reach objects behind it.
function Pin:cover()
    local isThere = self.place ~= nil and not self.map.isOpen
    self.surface.sceneObject:SetActive(isThere)
    if not isThere then return end
    local tip, top = self:find(0), self:find(1)
    self.surface.anchoredPosition, self.surface.sizeDelta = tip, Vector2(top.y - tip.y, top.y - tip.y)
end

-- Returns the screen position of a point on the toy island's pin. `height` is 0 at the pin's tip and 1 at its top.
function Pin:find(height)
    local plane, utility = self.surface.parent, Engine.RectTransformUtility
    local at = self.map.lens:WorldToScreenPoint(self.toy:TransformPoint(Vector3(0, height, 0)))
    local _, point = utility.ScreenPointToLocalPointInRectangle(plane, Vector2(at.x, at.y), nil)
    return point
end

-- Puts the pin over a place, or hides it if there is none.
function Pin:put(place) self.place = place end

function Pin:advance()
    self:cover()
    local isShown = self.place ~= nil and self.map.isOpen and not self.map.chosen
    self.body.sceneObject:SetActive(isShown)
    if not isShown then return end
    local screen = self.body.parent
    local area = screen:GetComponent(Engine.RectTransform).rect
    local at = self.map.lens:WorldToScreenPoint(self.place + Vector3(0, HEIGHT, 0))
    local _, point = Engine.RectTransformUtility.ScreenPointToLocalPointInRectangle(screen, Vector2(at.x, at.y), nil)
    local x, y = point.x, point.y
    if at.z < 0 then x, y = -x, -max(abs(y), area.height) end -- the place is behind the camera: waits at the lower edge
    local insideX, insideY = self:keepInside(x, y, area)
    self.isInSight = (x - insideX) ^ 2 + (y - insideY) ^ 2 < ASIDE ^ 2
    self.arrow.sceneObject:SetActive(not self.isInSight)
    if not self.isInSight then
        local angle = math.atan(y - insideY, x - insideX)
        self.arrow.anchoredPosition = Vector2(ARROW * math.cos(angle), MIDDLE + ARROW * math.sin(angle))
        self.arrow.localEulerAngles = Vector3(0, 0, math.deg(angle))
    end
    local hop = HOP * abs(math.sin(PACE * Engine.Time.realtimeSinceStartupAsDouble))
    self.body.anchoredPosition = Vector2(insideX, insideY + hop)
end

-- Returns the position on the screen, moved out of the margins that panels cover.
function Pin:keepInside(x, y, area)
    x = max(area.xMin + (self.map.hasTray and TRAY or SIDES), min(x, area.xMax - SIDES))
    local top = x > area.xMax - COMPASS and COMPASS or TOP
    return x, max(area.yMin + BOTTOM + self.card.rect.height, min(y, area.yMax - top))
end

return Pin
