-- The pin over the place where the story goes on. While that place is out of sight it waits at the edge, with an arrow
-- that points there.
local Vector2, Vector3 = Engine.Vector2, Engine.Vector3
local min, max, abs = math.min, math.max, math.abs

-- So much of the screen belongs to panels. The compass hangs lower than the rest, and below there is the card, too.
local SIDES, TRAY = 76, 252
local TOP, BOTTOM, COMPASS = 160, 62, 216
local HEIGHT = 4 -- above the ground
local HOP, PACE = 6, 4
local MIDDLE, ARROW = 44, 58 -- of the pin, above its tip; how far from there the arrow is
local ASIDE = 40 -- a pin that gives way to a panel by no more than that still shows its place

local Pin = {}
Pin.__index = Pin

-- A click on it is `onClick(place, isInSight)`. One on the table's pin means the same place, which isn't in sight
-- there.
function Pin.new(body, map, onClick)
    local self = setmetatable({ body = body, map = map, onClick = onClick, isInSight = false }, Pin)
    self.arrow, self.card = body:Find("Arrow"), body.parent:Find("Card")
    self.toy = map.table.transform:Find("Goal/Pin")
    body:GetComponent(Engine.UI.Button).onClick:AddListener(function() onClick(self.place, self.isInSight) end)
    Engine.SceneObject.Find("View/Area"):AddComponent(Norq.Lua.PointerHandler):Attach(self)
    return self
end

function Pin:OnTouch(touch)
    if touch.phase ~= Engine.TouchPhase.Ended or self.map.isOpen or not self.place then return end
    local tip, middle = self:find(0), self:find(0.5)
    if (touch.position - middle).magnitude < (tip - middle).magnitude then self.onClick(self.place, false) end
end

-- That height of the table's pin, on the screen.
function Pin:find(height)
    local at = self.map.lens:WorldToScreenPoint(self.toy:TransformPoint(Vector3(0, height, 0)))
    return Vector2(at.x, at.y)
end

-- Without a place there is none.
function Pin:put(place) self.place = place end

function Pin:advance()
    local isShown = self.place ~= nil and self.map.isOpen and not self.map.chosen
    self.body.sceneObject:SetActive(isShown)
    if not isShown then return end
    local screen = self.body.parent
    local area = screen:GetComponent(Engine.RectTransform).rect
    local at = self.map.lens:WorldToScreenPoint(self.place + Vector3(0, HEIGHT, 0))
    local _, point = Engine.RectTransformUtility.ScreenPointToLocalPointInRectangle(screen, Vector2(at.x, at.y), nil)
    local x, y = point.x, point.y
    if at.z < 0 then x, y = -x, -max(abs(y), area.height) end -- behind the eye
    local insideX, insideY = self:keepInside(x, y, area)
    self.isInSight = (x - insideX) ^ 2 + (y - insideY) ^ 2 < ASIDE ^ 2
    self.arrow.sceneObject:SetActive(not self.isInSight)
    if not self.isInSight then
        local way = math.atan(y - insideY, x - insideX)
        self.arrow.anchoredPosition = Vector2(ARROW * math.cos(way), MIDDLE + ARROW * math.sin(way))
        self.arrow.localEulerAngles = Vector3(0, 0, math.deg(way))
    end
    local hop = HOP * abs(math.sin(PACE * Engine.Time.realtimeSinceStartup))
    self.body.anchoredPosition = Vector2(insideX, insideY + hop)
end

-- The nearest place of the screen that no panel takes.
function Pin:keepInside(x, y, area)
    x = max(area.xMin + (self.map.hasTray and TRAY or SIDES), min(x, area.xMax - SIDES))
    local top = x > area.xMax - COMPASS and COMPASS or TOP
    return x, max(area.yMin + BOTTOM + self.card.rect.height, min(y, area.yMax - top))
end

return Pin
