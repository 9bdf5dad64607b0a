-- The player's camera. From far away, it shows a toy island on a table. When it comes close, the playable land replaces
-- the toy island.
local Find, Vector3 = Engine.SceneObject.Find, Engine.Vector3
local Time, Input = Engine.Time, Engine.Input
local sin, cos, rad, deg, pi = math.sin, math.cos, math.rad, math.deg, math.pi
local min, max, exp = math.min, math.max, math.exp

-- Minimum and maximum camera distance. All distances in this script are for the toy island. For the playable land, they
-- are multiplied by 20.
local NEAREST, FARTHEST = 1.2, 27
local FLATTEST, STEEPEST = rad(33), rad(72)
local REACH = 5.2 -- how far the player can move the view from the centre of the land
local NARROW = 10 -- beyond this camera distance REACH shrinks, so that the toy island is in the centre when it appears
local TABLE = 20.6 -- camera distance from which the whole toy island is visible
local HALF_VIEW = math.tan(rad(33 / 2)) -- half the height of the view at distance 1

local Camera = {}
Camera.__index = Camera

-- `view` has a transparent surface behind all panels, which receives drags that start outside the panels.
function Camera.new(view, lens, map)
    local area = view:Find("Area")
    local eyes, compass = Find("Eyes"), Find("Menu/Compass")
    local self = setmetatable({
        lens = lens, map = map,
        transform = eyes.transform,
        view = eyes:GetComponent(Rig.VirtualCamera),
        brain = lens:GetComponent(Rig.Brain),
        needle = compass.transform:Find("Needle"),
        pin = Find("Goal/Pin").transform,
        wheel = area:Find("Wheel"),
        -- The current view. The camera rotates around the point `x`, `z`: `turn` is the angle, and `away` the distance
        -- from the point. `lean` is how steeply the camera looks down.
        turn = -0.9, lean = rad(58), away = 44, x = 0, z = 0,
        desired = { turn = -0.9, lean = rad(58), away = 44, x = 0, z = 0 }, -- the view to which the camera moves
        pace = 1.6, time = 0,
    }, Camera)
    area.sceneObject:AddComponent(Norq.Lua.DragHandler):Attach(self)
    area.sceneObject:AddComponent(Norq.Lua.PointerHandler):Attach(map)
    compass:GetComponent(Engine.UI.Button).onClick:AddListener(function() self.desired.turn = self:nearestTurn(0) end)
    self:advance()
    return self
end

-- Lets the mouse wheel zoom even while the pointer is over a button on top of the land.
function Camera:listen(sign)
    sign:GetComponent(Engine.UI.ScrollRect).content = self.wheel
    -- Without this, drags on the button would zoom like the mouse wheel.
    sign:AddComponent(Norq.Lua.DragHandler):Attach { OnDrag = function() self.isDragged = true end }
end

-- Adds or subtracts full turns, so that the camera reaches the angle by the shortest rotation.
function Camera:nearestTurn(turn) return turn + 2 * pi * math.floor((self.turn - turn) / (2 * pi) + 0.5) end

-- Moves the camera to a view of the whole toy island. `turn` is the camera's angle around the island, in radians.
function Camera:approach(turn)
    self.desired = { turn = self:nearestTurn(turn), lean = rad(37), away = TABLE, x = 0, z = 0 }
    self.pace = 1.6
end

-- Handles drags, or passes them to `self.guide`: another script that currently controls the view, such as Harbour.lua.
function Camera:OnDrag(touch)
    self.isDragged = true
    if self.map:drag(touch) then return end
    local point = touch.position
    if self.last and Input.touchCount < 2 then
        local x, y = point.x - self.last.x, point.y - self.last.y
        if self.guide then self.guide:drag(x, y)
        elseif self.map.isOpen then self:move(x, y)
        else self:tilt(x, y) end
        self.pace = 9
    end
    self.last = touch.phase ~= Engine.TouchPhase.Ended and point or nil
end

function Camera:tilt(x, y)
    self.desired.turn = self.desired.turn - x * 0.0035
    self.desired.lean = min(max(self.desired.lean - y * 0.003, FLATTEST), STEEPEST)
end

-- Moves the view, so that the ground stays under the pointer.
function Camera:move(x, y)
    local desired = self.desired
    local screen = Norq.Platform.GetScreenSize()
    local step = 2 * math.tan(rad(self.lens.fieldOfView / 2)) * self.away / screen.y
    local right, ahead = x * step, y * step / sin(self.lean)
    desired.x = desired.x - right * cos(self.turn) + ahead * sin(self.turn)
    desired.z = desired.z - right * sin(self.turn) - ahead * cos(self.turn)
    self:stay()
end

function Camera:stay()
    local desired = self.desired
    local limit = REACH * min(max((16 - desired.away) / (16 - NARROW), 0), 1)
    local far = (desired.x ^ 2 + desired.z ^ 2) ^ 0.5
    if far > limit then desired.x, desired.z = desired.x * limit / far, desired.z * limit / far end
end

function Camera:zoom(factor)
    if self.guide then return end
    self.desired.away = min(max(self.desired.away * factor, NEAREST), FARTHEST)
    self.pace = 9
    self:stay()
end

-- Zooms with the mouse wheel. The wheel scrolls an invisible UI element, and this function reads how far. Drags scroll
-- the same element, so its movement is ignored after a drag.
function Camera:readWheel()
    local moved, isDragged = self.wheel.anchoredPosition, self.isDragged
    self.isDragged = false
    if moved.y == 0 and moved.x == 0 then return end
    if not isDragged then self:zoom(exp(moved.y * 0.0025)) end
    self.wheel.anchoredPosition = Engine.Vector2(0, 0)
end

function Camera:readFingers()
    self.map.isPinched = Input.touchCount > 1 or self.map.isPinched and Input.touchCount > 0
    if Input.touchCount < 2 then
        self.spread = nil
        return
    end
    local a, b = Input.GetTouch(0).position, Input.GetTouch(1).position
    local spread = max(((a.x - b.x) ^ 2 + (a.y - b.y) ^ 2) ^ 0.5, 1)
    if self.spread then self:zoom(self.spread / spread) end
    self.spread = spread
end

-- Sets the field of view. Screens narrower than 16:9 show the same width as one with 16:9, and more above and below.
function Camera:fitScreen()
    local size = Norq.Platform.GetScreenSize()
    local shape = size.x / size.y
    if shape == self.shape then return end
    self.shape = shape
    self.lens.fieldOfView = 2 * deg(math.atan(HALF_VIEW * max(16 / 9 / shape, 1)))
    Norq.LuaExtensions.SyncVirtualCamera(self.lens, self.view)
end

function Camera:advance()
    self:fitScreen()
    self:readWheel()
    self:readFingers()
    self.time = self.time + Time.deltaTime
    self:glide()
    self:place()
    local body = self.lens.transform -- the real camera, whichever virtual camera controls it
    self.needle.localEulerAngles = Vector3(0, 0, body.eulerAngles.y)
    self.pin.rotation = body.rotation -- the pin on the toy island is flat, so it must always face the camera
end

-- Moves the current view a fraction of the way to the desired view.
function Camera:glide()
    local desired, part = self.desired, 1 - exp(-self.pace * Time.deltaTime)
    -- While another virtual camera shows the toy island, this camera must not come close to it. Otherwise, Map.lua
    -- would replace the toy island with the large, playable version.
    local isBusy = not self.map.isOpen and (self.guide or self.brain.IsBlending)
    local away = isBusy and max(desired.away, TABLE) or desired.away
    self.turn = self.turn + (desired.turn - self.turn) * part
    self.lean = self.lean + (desired.lean - self.lean) * part
    self.away = self.away + (away - self.away) * part
    self.x = self.x + (desired.x - self.x) * part
    self.z = self.z + (desired.z - self.z) * part
end

function Camera:place()
    local scale, middle = self.map:open(self.away)
    local x, z = middle + self.x * scale, middle + self.z * scale
    local turn = self.turn + (self.map.isOpen and 0 or 0.03 * sin(self.time * 0.3))
    local high, low = sin(self.lean) * self.away * scale, cos(self.lean) * self.away * scale
    self.transform.position = Vector3(x + sin(turn) * low, high, z - cos(turn) * low)
    self.transform:LookAt(Vector3(x, 0, z - 0.5 * cos(turn) * scale * min(self.away / 16, 1)))
end

return Camera
