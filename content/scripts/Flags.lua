-- An interactive demo with 500 paper flags all over the land. Some of them move around, and a click plants another one.
local Things = Norq.Gameplay.TerrainObjects
local Vector3, Object = Engine.Vector3, Engine.Object
local sin, cos, pi = math.sin, math.cos, math.pi

local COUNT, CARRIED = 500, 60
local TALL, RISING = 4, 0.4 -- scale of a flag that the player plants; seconds until it has grown to it

local Flags = {}
Flags.__index = Flags

-- `pattern` is a flag to copy; `paint` is the material with the player's colour.
function Flags.new(map, pattern, paint)
    local self = setmetatable({ pattern = pattern, paint = paint, list = {}, time = 0 }, Flags)
    self.holder = Engine.SceneObject("Flags")
    self.holder.transform:SetParent(map.land.transform, true)
    pattern:SetActive(false)
    map:tool("FLAGS", {
        view = { 128, 118, 7 },
        click = function(point) self:raise(point) end,
        choose = function(isChosen)
            if #self.list == 0 then self:sow() end
            self.holder:SetActive(isChosen)
            self.isShown = isChosen
        end,
    })
    return self
end

function Flags:plant(x, z)
    local body = Object.Instantiate(self.pattern, self.holder.transform)
    body:SetActive(true)
    local flag = { thing = Things:Create(x, z, 2), transform = body.transform, x = x, z = z }
    self.list[#self.list + 1] = flag
    self:place(flag)
    return flag
end

-- Plants a flag that is larger than the others and has the player's colour.
function Flags:raise(point)
    local transform = self:plant(point.x, point.z).transform
    transform.position, transform.localScale = point, Vector3(1, 0, 1)
    transform:GetComponent(Engine.Renderer).sharedMaterial = self.paint
    Tweener.scale(transform.sceneObject, Vector3(TALL, TALL, TALL), RISING)
end

-- Plants the flags in a spiral, which spreads them evenly over the land and its slopes.
function Flags:sow()
    for i = 1, COUNT do
        local angle, reach = i * 2.39996, 3.6 * i ^ 0.5
        self:plant(128 + sin(angle) * reach, 128 + cos(angle) * reach)
    end
end

function Flags:place(flag)
    local height = Things:GetAltitude(flag.thing)
    flag.transform.position = Vector3(flag.x, height, flag.z)
end

function Flags:advance()
    if not self.isShown then return end
    self.time = self.time + Engine.Time.deltaTime
    for i = 1, CARRIED do
        local flag = self.list[i * 8]
        self:place(flag)
        local turn = self.time * 0.5 + i
        flag.x, flag.z = flag.x + sin(turn) * 0.03, flag.z + cos(turn) * 0.03
        Things:UpdatePosition(flag.thing, flag.x, flag.z, false)
    end
end

return Flags
