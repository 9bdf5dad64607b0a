-- A scene in which a figure with a lantern walks over a bridge that rises out of the water. The asset map/Causeway
-- contains the scene's objects and events.
local Object, Vector3, Time = Engine.Object, Engine.Vector3, Engine.Time
local Ground, load = require("Ground"), require("Load")

local PACE, PAUSE = 9, 0.12 -- walking speed in units per second; seconds between two lanterns
local DEPTH = -1 -- ground below this height is under water that is too deep to walk through
local LENGTH = 9 -- distance from the bridge's centre to the start and the end of the path over the bridge

-- Creates the handler of the action "lanterns" in map/Causeway, which lets lanterns appear one after the other. OnEnter
-- is called whenever the action starts.
local function lanterns(director)
    local rule = {}
    function rule:OnEnter(count)
        self.left, self.wait = count, 0
        return true
    end
    function rule:OnExecute()
        self.wait = self.wait - Time.deltaTime
        if self.wait < 0 then
            self.left, self.wait = self.left - 1, PAUSE
            director:Fire("lantern")
        end
        return self.left > 0
    end
    return rule
end

local Causeway = {}
Causeway.__index = Causeway

function Causeway.new(map)
    return setmetatable({ land = map.land.transform, pattern = load("map/Causeway", Engine.SceneObject) }, Causeway)
end

-- Adds an interactive demo: the player clicks on the ground, and a lantern bearer walks there.
function Causeway.offer(map)
    local self = Causeway.new(map)
    map:tool("CAUSEWAY", {
        view = { 53, 147, 3.2, -0.3 },
        click = function(point) self:send(point) end,
        choose = function(isChosen)
            if isChosen then self:open() else self:close() end
        end,
    })
    return self
end

-- Creates the lantern bearer, and the bridge to the harbour's lighthouse. Pass `middle` to create both at another
-- shore: they are then rotated by 180 degrees about that point.
function Causeway:open(middle)
    self.scene = Object.Instantiate(self.pattern)
    local scene = self.scene.transform
    if middle then
        scene:SetPositionAndRotation(Vector3(2 * middle.x, 0, 2 * middle.z), Engine.Quaternion.Euler(0, 180, 0))
    end
    scene:SetParent(self.land, true)
    scene:GetComponentInChildren(Norq.TileCircle):Refresh()
    self.bearer, self.bridge = scene:Find("Bearer"), scene:Find("Graph/Bridge")
    local director = scene:Find("Graph"):GetComponent(Norq.Arcade.Director)
    director:RegisterActionHandler("lanterns", function() return lanterns(director) end)
    self.director, self.path = director, {}
end

function Causeway:close()
    if self.scene then Object.Destroy(self.scene) end
    self.scene = nil
end

-- Sends the lantern bearer to a point. If the point is on the other side of the water, the path leads over the bridge.
function Causeway:send(point)
    local bridge = self.bridge
    local from, to = bridge:InverseTransformPoint(self.bearer.position), bridge:InverseTransformPoint(point)
    self.path = { point }
    if from.x * to.x > 0 then return end
    local near = from.x > 0 and LENGTH or -LENGTH
    table.insert(self.path, 1, bridge:TransformPoint(Vector3(-near, 0, 0)))
    if math.abs(from.x) > LENGTH then table.insert(self.path, 1, bridge:TransformPoint(Vector3(near, 0, 0))) end
end

-- Returns the height at which the lantern bearer stands at a position: on the ground or the bridge, whichever is higher.
function Causeway:height(x, z)
    local ground, deck = Ground.height(x, z), self.bridge.position
    if math.abs(x - deck.x) < 9.5 and math.abs(z - deck.z) < 1.5 then return math.max(ground, deck.y + 0.5) end
    return ground
end

function Causeway:advance()
    if not self.scene then return end
    local at, goal = self.bearer.position, self.path[1]
    local deck = self.bridge.position.y
    local isStill = deck == self.deck -- false while the bridge moves, but true if it has stopped halfway
    self.deck = deck
    if goal then
        local x, z = goal.x - at.x, goal.z - at.z
        local distance = (x * x + z * z) ^ 0.5
        local part = math.min(PACE * Time.deltaTime / math.max(distance, 0.001), 1)
        local nextX, nextZ = at.x + x * part, at.z + z * part
        self.bearer.localEulerAngles = Vector3(0, math.deg(math.atan(x, z)), 0)
        if distance < 0.05 then table.remove(self.path, 1)
        elseif self:height(nextX, nextZ) >= math.min(DEPTH, at.y) then at.x, at.z = nextX, nextZ
        elseif not self.path[2] then self.path = {}
        elseif isStill then self.director:Fire("bridge") end
    end
    at.y = self:height(at.x, at.z)
    self.bearer.position = at
end

return Causeway
