-- The player's eyes. A drag turns and tilts the table; the wheel or two fingers bring it closer. It follows gently, and sways a little when left alone.
local Time, Vector3, Input = Engine.Time, Engine.Vector3, Engine.Input
local sin, cos, rad, deg, min, max, exp, pi = math.sin, math.cos, math.rad, math.deg, math.min, math.max, math.exp, math.pi

local NEAREST, FARTHEST = 6, 27
local FLATTEST, STEEPEST = rad(16), rad(72)
local HALF_VIEW = math.tan(rad(33 / 2)) -- from the middle to the top edge, one step ahead

local Camera = {}
Camera.__index = Camera

-- `view` is a transparent surface behind all panels, so that only drags beside them count.
function Camera.new(view)
    local area = view:Find("Area")
    local eyes = Engine.SceneObject.Find("Camera")
    local self = setmetatable({
        transform = eyes.transform,
        lens = eyes:GetComponent(Engine.Camera),
        compass = Engine.SceneObject.Find("Compass").transform,
        needle = Engine.SceneObject.Find("Compass/Needle").transform,
        pin = Engine.SceneObject.Find("Goal/Pin").transform,
        wheel = area:Find("Wheel"),
        -- Where it is, and where it wants to be: how far it went round, how steeply it looks down, how far away it is.
        turn = -0.9, lean = rad(58), away = 44,
        wish = { turn = -0.9, lean = rad(58), away = 44 },
        pace = 1.6, time = 0,
    }, Camera)
    area.sceneObject:AddComponent(Norq.Lua.DragHandler):Attach(self)
    self:advance()
    return self
end

function Camera:approach()
    self.wish = { turn = 0, lean = rad(37), away = 20.6 }
end

function Camera:OnDrag(touch)
    local point = touch.position
    if self.last and Input.touchCount < 2 then
        self.wish.turn = self.wish.turn - (point.x - self.last.x) * 0.0035
        self.wish.lean = min(max(self.wish.lean - (point.y - self.last.y) * 0.003, FLATTEST), STEEPEST)
        self.pace = 9
    end
    self.last = touch.phase ~= Engine.TouchPhase.Ended and point or nil
end

function Camera:zoom(factor)
    self.wish.away = min(max(self.wish.away * factor, NEAREST), FARTHEST)
    self.pace = 9
end

-- The wheel scrolls a surface that nobody sees; how far it came is how far to zoom.
function Camera:readWheel()
    local moved = self.wheel.anchoredPosition
    if moved.y == 0 and moved.x == 0 then return end
    if not self.last then self:zoom(exp(moved.y * 0.0025)) end
    self.wheel.anchoredPosition = Engine.Vector2(0, 0)
end

function Camera:readFingers()
    if Input.touchCount < 2 then
        self.spread = nil
        return
    end
    local a, b = Input.GetTouch(0).position, Input.GetTouch(1).position
    local spread = max(((a.x - b.x) ^ 2 + (a.y - b.y) ^ 2) ^ 0.5, 1)
    if self.spread then self:zoom(self.spread / spread) end
    self.spread = spread
end

-- A narrow screen shows as much from left to right as a wide one, and more above and below; the compass stays in its corner.
function Camera:fitScreen()
    local size = Norq.Platform.GetScreenSize()
    local shape = size.x / size.y
    if shape == self.shape then return end
    self.shape = shape
    self.lens.fieldOfView = 2 * deg(math.atan(HALF_VIEW * max(1.6 / shape, 1)))
    local size = min(shape * 9 / 16, 1)
    self.compass.position = Vector3(5 * shape - 1.09 * size, -45 - size, 0)
    self.compass.localScale = Vector3(1, 1, 1) * (0.76 * size)
end

function Camera:advance()
    self:fitScreen()
    self:readWheel()
    self:readFingers()
    self.time = self.time + Time.deltaTime
    local wish, part = self.wish, 1 - exp(-self.pace * Time.deltaTime)
    self.turn = self.turn + (wish.turn - self.turn) * part
    self.lean = self.lean + (wish.lean - self.lean) * part
    self.away = self.away + (wish.away - self.away) * part

    local turn, low = self.turn + 0.03 * sin(self.time * 0.3), cos(self.lean) * self.away
    self.transform.position = Vector3(sin(turn) * low, sin(self.lean) * self.away, -cos(turn) * low)
    self.transform:LookAt(Vector3(0, 0, -0.5 * cos(turn)))
    self.needle.localEulerAngles = Vector3(0, turn * 180 / pi, 0)
    self.pin.rotation = self.transform.rotation -- a flat sign, to be read from everywhere
end

return Camera
