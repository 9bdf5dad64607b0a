-- Plays the story. Its chapters are modules that show texts, wait, and light the lighthouses. The number of lit
-- lighthouses is stored.
local Find = Engine.SceneObject.Find
local Preferences = Engine.Preferences
local Vector3 = Engine.Vector3
local UI = Engine.UI
local Ground = require("Ground")

local NEAR = 5.9 -- camera distance when a click on a pin moves the camera to its place

local Story = {}
Story.__index = Story

-- `chapters` lists the names of the chapters' modules, in order.
function Story.new(game, chapters)
    local sounds, map = game.sounds, game.map
    local screen = Find("Story").transform
    local self = setmetatable({ game = game, chapters = chapters, night = screen:Find("Night") }, Story)
    self.goals = { table = map.table.transform:Find("Goal"), land = map.land.transform:Find("Goal") }
    self.army = require("Army").new(map, sounds)
    self.lights = require("Lights").new(map)
    self.feast = require("Feast").new(map)
    self.day = require("Daylight")(map, self.lights)
    self.card = require("Card").new(screen, function()
        sounds.click()
        self:go()
    end)
    self.pin = require("Pin").new(screen:Find("Pin"), map, function(place, isInSight)
        if map:fold() or not isInSight then self:seek(place) else map:click(place, true) end
    end)
    game.camera:listen(self.pin.body.sceneObject)
    self.orders = { click = function(point, isPin) self.army:order(point, isPin) end }
    self.night:GetComponent(UI.Button).onClick:AddListener(function()
        sounds.click()
        self:showNight(false)
    end)
    for _, tray in ipairs { map.paints, map.tools } do
        local button = tray.transform:Find("Open"):GetComponent(UI.Toggle)
        button.onValueChanged:AddListener(function(isOpen)
            -- The opened list would overlap the chart of surviving units, see showNight.
            if isOpen then self:showNight(false) end
        end)
    end
    local surface = Find("View").transform:Find("Area").sceneObject
    surface:AddComponent(Norq.Lua.PointerHandler):Attach { OnTouch = function(_, touch)
        if touch.phase == Engine.TouchPhase.Ended then self.isTouched = true end
    end }
    self:open(self:recall(), true)
    return self
end

-- Returns the stored chapter's number. Chapters are stored by name; older versions of the game stored the number.
function Story:recall()
    local old = self.chapters[Preferences.GetInt("chapter") + 1]
    local name = Preferences.GetString("chapter", old)
    for number, chapter in ipairs(self.chapters) do
        if chapter == name then return number end
    end
    return 1
end

function Story:open(number, isReturn)
    self.number, self.next = number, number + 1
    self.time, self.hasLost = 0, false
    self.view, self.question = nil, nil
    self:tidy()
    -- Restores the number of lit lighthouses. If it wasn't stored, counts the earlier chapters with "Light" in their
    -- name, because each of them lights one.
    local _, lights = table.concat(self.chapters, " ", 1, number - 1):gsub("Light", "")
    self.lights:burn(Preferences.GetInt("lights" .. (self.chapters[number - 1] or ""), lights))
    self.lights:claim()
    self:point(nil)
    local chapter = self.chapters[number]
    self.heading = "CHAPTER_" .. (chapter or ""):upper()
    self.play = chapter and coroutine.create(function()
        if isReturn and number > 1 and number < #self.chapters then
            self:ask(self.lights.burning > 0 and "RETURN" or "AWAY", "GO_ON")
        end
        require("chapters." .. chapter)(self)
        self:rest()
    end)
end

-- Cleans up after a chapter, however it ended. Houses that the player has built remain.
function Story:tidy()
    local game = self.game
    self.army:clear()
    game.fog:show(false)
    game.causeway:close()
    game.town:leave()
    self.feast:close()
    game.map.usual = self.orders
    if self.prop then Engine.Object.Destroy(self.prop) end
    self.prop = nil
end

function Story:advance()
    self.day()
    self.pin:advance()
    self:guide()
    local isOnWay = self:isOnLand() and not self.game.map.isOpen -- the camera isn't close enough yet
    local isWaiting = self:visit() or isOnWay or self:isAway()
    self.army:pause(isWaiting or not self.game.map.isOpen)
    if isWaiting then return end
    self.time = self.time + Engine.Time.deltaTime
    if self.game.map.isOpen then
        self.lights:advance()
        self.army:advance()
        self.feast:advance()
    end
    if not self.play then return end
    if self.army:isBeaten() and not self.hasLost then
        self.hasLost = true
        self.play = coroutine.create(function() self:lose() end)
    end
    if coroutine.status(self.play) == "dead" then
        self:keep()
        return self:open(self.next)
    end
    local isFine, problem = coroutine.resume(self.play)
    if isFine then return end
    local trace = debug.traceback(self.play, problem)
    self.play = nil -- the chapter stops here
    error(trace, 0)
end

-- Stores the next chapter and the progress of this one. `lights` is the number of lighthouses that are lit at the end
-- of this chapter; by default, those that are lit now.
function Story:keep(lights)
    local chapter = self.chapters[self.number]
    Preferences.SetString("chapter", self.chapters[self.next] or "")
    Preferences.SetInt("lights" .. chapter, lights or self.lights.burning)
    Preferences.SetInt("left" .. chapter, self.army:survivors())
    Preferences.SetInt("raised" .. chapter, self.army.raised)
    Preferences.Save()
end

-- Waits for some seconds, or until a function returns true.
function Story:wait(what)
    if type(what) == "number" then
        local time = self.time + what
        what = function() return self.time >= time end
    end
    while not what() do coroutine.yield() end
end

-- Shows an instruction on the card. `line` is the text's key without the prefix "GOAL_". `canSend` adds a button that
-- sends the player's companies to the pin, see Army:sendAll.
function Story:tell(line, canSend) self.instruction, self.canSend = "GOAL_" .. line, canSend end

-- Waits for a click on the card's button, at most for `patience` seconds. Returns whether it was clicked.
function Story:ask(line, button, patience)
    self:tell(line)
    self.question, self.isAgreed = button, false
    local time = self.time + (patience or math.huge)
    self:wait(function() return self.isAgreed or self.time >= time end)
    self.question = nil
    return self.isAgreed
end

-- Whether the story can only continue while the camera is near the playable land.
function Story:isOnLand() return self.view ~= nil and not self.question end

function Story:isAway()
    local game = self.game
    return self:isOnLand() and not game.map:isNear(game.camera.desired.away)
end

-- Updates the card at the lower edge of the screen. It explains the chosen tool, or what to do next in the story.
function Story:guide()
    local card, tool = self.card, self.game.map.chosen
    if tool then return card:show(tool.name, tool.line, "BACK") end
    if self:isAway() then return card:show(self.heading, "GOAL_AWAY", "GO_BACK") end
    local button = self.question or self:mayGo() and "SEND_ALL" or nil
    card:show(self.instruction and self.heading, self.instruction, button)
end

function Story:mayGo() return self.canSend and self.pin.place end

function Story:go()
    if self.game.map.chosen then self.game.map:fold()
    elseif self:isAway() then self:look(table.unpack(self.view))
    elseif self.question then self:agree()
    elseif self:mayGo() then self.army:sendAll(self.pin.place) end
end

-- Moves the camera when the player chooses a tool or puts it away. Returns whether a tool is chosen, because the story
-- then waits.
function Story:visit()
    local tool, desired = self.game.map.chosen, self.game.camera.desired
    if tool == self.tool then return tool ~= nil end
    local isOnField = tool and tool.isOnField or false
    self.game.town:hide(isOnField)
    self.army:hide(isOnField)
    if not self.tool then
        self.home = { x = desired.x, z = desired.z, away = desired.away, turn = desired.turn, lean = desired.lean }
    end
    self.tool = tool
    desired.lean = self.home.lean
    if tool then self:fly(table.unpack(tool.view))
    elseif self.game.map:isNear(desired.away) then
        for name, value in pairs(self.home) do desired[name] = value end
    end
    return tool ~= nil
end

-- Called when all the player's companies are dead. The chapter begins again, with the same lit lighthouses as before.
function Story:lose()
    self.view = nil -- so that the chapter can also restart while the camera shows the toy island
    self.pin:put(nil)
    self:ask("LOST", "TRY_AGAIN")
    self.next = self.number
end

-- Shows or hides a chart of how many of the player's units survived the battle for each lighthouse.
function Story:showNight(isShown)
    self.night.sceneObject:SetActive(isShown)
    if not isShown then return end
    local chart, values = self.night:Find("Chart"), {}
    for i, light in ipairs(self.lights.lights) do
        local function count(what)
            local old = Preferences.GetInt(what .. i + 1) -- older versions used the chapter's number as the key
            return Preferences.GetInt(what .. light.name, old)
        end
        local left, raised = count("left"), count("raised")
        values[i] = left / math.max(raised, 1)
        chart:Find(i .. "/Count"):GetComponent(Text.RichText).text = left .. " / " .. raised
    end
    chart:Find("Values"):GetComponent(Norq.RadarChartAnimated):SetValues(values)
end

function Story:agree() self.isAgreed = true end

function Story:rest() self.instruction = nil end

-- Marks the next goal with two pins: one at `x` and `z` on the land, and one over lighthouse number `light` on the toy
-- island. If `x` is nil, hides both.
function Story:point(x, z, light)
    for _, goal in pairs(self.goals) do goal.sceneObject:SetActive(x ~= nil) end
    self.pin:put(x and Ground.at(x, z))
    if not x then return end
    -- `goals.land` clears the fog around the goal, and its child "Light" clears the fog around the lighthouse.
    self.goals.land.position = self.pin.place
    light = self.lights.lights[light]
    self.goals.land:Find("Light").position = Vector3(light.x, 0, light.z)
    local goal, toy = self.goals.table, light.toy
    local isSmall = toy.localScale.x < 1 -- lighthouses on islets are smaller than the one on the hill
    goal.position = toy.position
    goal:Find("Pin").localPosition = Vector3(0, 2.1 * toy.localScale.y, 0)
    goal:Find("Ring").localScale = Vector3(1, 1, 1) * (isSmall and 0.42 or 1)
end

-- Marks the next enemy company as the story's goal. Returns true if no enemy company is left.
function Story:hunt(light)
    local enemy = self.army:first(Norq.ArcadeTeam.ENEMY)
    local at = enemy and enemy.group.transform.position
    self:point(at and at.x, at and at.z, light)
    return not enemy
end

-- Lights the next lighthouse. People celebrate this, and then the land around the lighthouse becomes the player's.
function Story:light(line, x, z)
    local number = self.lights.burning + 1
    self:point(nil)
    self:tell(line)
    self.lights:burn(number)
    self:keep() -- now, because the player may quit before the scene ends
    self.feast:open(self.lights.lights[number], x, z)
    self:look(x, z, 5)
    self:wait(8)
    self:look(x, z, 8)
    self:wait(2.5)
    self.lights:claim()
    self:wait(5)
end

-- Moves the camera to a view of the land, to which the player can return later in the chapter.
function Story:look(x, z, away)
    self.view = { x, z, away }
    self:fly(x, z, away)
end

function Story:fly(x, z, away, turn, lean)
    self.game.harbour:leave()
    local camera = self.game.camera
    local desired = camera.desired
    desired.x, desired.z, desired.away, desired.turn = (x - 128) / 20, (z - 128) / 20, away, camera:nearestTurn(turn or 0)
    if lean then desired.lean = math.rad(lean) end
end

-- Moves the camera back to the chapter's view if it has left that view, otherwise to `place`.
function Story:seek(place)
    local desired, view = self.game.camera.desired, self.view
    if view and (desired.x ~= (view[1] - 128) / 20 or desired.away ~= view[3]) then return self:fly(table.unpack(view)) end
    -- While companies are outlined, the player should select one of them, so the camera stays.
    if not self.army.isGlowing then self:fly(place.x, place.z, NEAR) end
end

return Story
