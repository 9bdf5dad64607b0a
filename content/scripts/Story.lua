-- The story: chapters one after the other, each a module that tells, waits and lights a lamp. What burns stays so for
-- the next start.
local Find = Engine.SceneObject.Find
local Preferences = Engine.Preferences
local Vector3 = Engine.Vector3
local UI = Engine.UI
local Ground = require("Ground")

local NEAR = 5.9 -- how close the eye comes to a pin that was out of sight

local Story = {}
Story.__index = Story

-- `chapters` names them in order. How many lighthouses burn after each is kept with it.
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
            if isOpen then self:showNight(false) end -- both need the same place
        end)
    end
    local surface = Find("View").transform:Find("Area").sceneObject
    surface:AddComponent(Norq.Lua.PointerHandler):Attach { OnTouch = function(_, touch)
        if touch.phase == Engine.TouchPhase.Ended then self.isTouched = true end
    end }
    self:open(self:recall(), true)
    return self
end

-- The chapter that comes next, by its name. Older games kept its number.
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
    local _, lights = table.concat(self.chapters, " ", 1, number - 1):gsub("Light", "") -- for who begins in the middle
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

-- What a chapter has set up goes with it, however it ends.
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
    local isOnWay = self:isOnLand() and not self.game.map.isOpen -- what comes next needs the land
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
    self.play = nil -- it stops where it is
    error(trace, 0)
end

-- `lights` burn after it, if not all of them do yet.
function Story:keep(lights)
    local chapter = self.chapters[self.number]
    Preferences.SetString("chapter", self.chapters[self.next] or "")
    Preferences.SetInt("lights" .. chapter, lights or self.lights.burning)
    Preferences.SetInt("left" .. chapter, self.army:survivors())
    Preferences.SetInt("raised" .. chapter, self.army.raised)
    Preferences.Save()
end

-- What follows is for chapters.

-- Until so many seconds have gone, or the function says so.
function Story:wait(what)
    if type(what) == "number" then
        local time = self.time + what
        what = function() return self.time >= time end
    end
    while not what() do coroutine.yield() end
end

-- The card says what to do. One button sends all companies to the pin, if it `canSend` and while there is one.
function Story:tell(line, canSend) self.told, self.canSend = "GOAL_" .. line, canSend end

-- It waits for its button, or for so many seconds at most. True if somebody clicked.
function Story:ask(line, button, patience)
    self:tell(line)
    self.question, self.isAgreed = button, false
    local time = self.time + (patience or math.huge)
    self:wait(function() return self.isAgreed or self.time >= time end)
    self.question = nil
    return self.isAgreed
end

-- Where the chapter goes on.
function Story:isOnLand() return self.view ~= nil and not self.question end

function Story:isAway()
    local game = self.game
    return self:isOnLand() and not game.map:isNear(game.camera.wish.away)
end

-- Whoever tries a tool reads what it does. Whoever has left the land while the story waits there finds the way back on
-- the card.
function Story:guide()
    local card, tool = self.card, self.game.map.chosen
    if tool then return card:show(tool.name, tool.line, "BACK") end
    if self:isAway() then return card:show(self.heading, "GOAL_AWAY", "GO_BACK") end
    local button = self.question or self:mayGo() and "SEND_ALL" or nil
    card:show(self.told and self.heading, self.told, button)
end

function Story:mayGo() return self.canSend and self.pin.place end

function Story:go()
    if self.game.map.chosen then self.game.map:fold()
    elseif self:isAway() then self:look(table.unpack(self.view))
    elseif self.question then self:agree()
    elseif self:mayGo() then self.army:sendAll(self.pin.place) end
end

-- While somebody tries a tool, which has a view of its own, the story waits. True as long as that is so.
function Story:visit()
    local tool, wish = self.game.map.chosen, self.game.camera.wish
    if tool == self.tool then return tool ~= nil end
    local isOnField = tool and tool.isOnField or false
    self.game.town:hide(isOnField)
    self.army:hide(isOnField)
    if not self.tool then
        self.home = { x = wish.x, z = wish.z, away = wish.away, turn = wish.turn, lean = wish.lean }
    end
    self.tool = tool
    wish.lean = self.home.lean
    if tool then self:fly(table.unpack(tool.view))
    elseif self.game.map:isNear(wish.away) then
        for name, value in pairs(self.home) do wish[name] = value end
    end
    return tool ~= nil
end

-- All companies are gone: the tide takes the land, and the night goes on from the last light that burned.
function Story:lose()
    self.view = nil -- nobody is left there who would wait
    self.pin:put(nil)
    self:ask("LOST", "TRY_AGAIN")
    self.next = self.number
end

-- How many of ours saw the end of each chapter.
function Story:showNight(isShown)
    self.night.sceneObject:SetActive(isShown)
    if not isShown then return end
    local chart, values = self.night:Find("Chart"), {}
    for i, light in ipairs(self.lights.lights) do
        local function count(what)
            local old = Preferences.GetInt(what .. i + 1) -- older games kept the chapter's number
            return Preferences.GetInt(what .. light.name, old)
        end
        local left, raised = count("left"), count("raised")
        values[i] = left / math.max(raised, 1)
        chart:Find(i .. "/Count"):GetComponent(Text.RichText).text = left .. " / " .. raised
    end
    chart:Find("Values"):GetComponent(Norq.RadarChartAnimated):SetValues(values)
end

function Story:agree() self.isAgreed = true end

function Story:rest() self.told = nil end

-- A pin shows where, on the land and over that lighthouse of the table; fog gives both free. Without a place there is
-- none.
function Story:point(x, z, light)
    for _, goal in pairs(self.goals) do goal.sceneObject:SetActive(x ~= nil) end
    self.pin:put(x and Ground.at(x, z))
    if not x then return end
    self.goals.land.position = self.pin.place
    light = self.lights.lights[light]
    self.goals.land:Find("Light").position = Vector3(light.x, 0, light.z)
    local goal, toy = self.goals.table, light.toy
    local isSmall = toy.localScale.x < 1 -- the ring lies round an islet, or round the hill
    goal.position = toy.position
    goal:Find("Pin").localPosition = Vector3(0, 2.1 * toy.localScale.y, 0)
    goal:Find("Ring").localScale = Vector3(1, 1, 1) * (isSmall and 0.42 or 1)
end

-- The pin goes to the enemies who are next. True once there are none.
function Story:hunt(light)
    local foe = self.army:first(Norq.ArcadeTeam.ENEMY)
    local at = foe and foe.group.transform.position
    self:point(at and at.x, at and at.z, light)
    return not foe
end

-- The next lamp turns. One sees close by who is glad, then from afar how the land becomes ours.
function Story:light(line, x, z)
    local number = self.lights.burning + 1
    self:point(nil)
    self:tell(line)
    self.lights:burn(number)
    self:keep() -- also for who leaves the game before all of it was seen
    self.feast:open(self.lights.lights[number], x, z)
    self:look(x, z, 5)
    self:wait(8)
    self:look(x, z, 8)
    self:wait(2.5)
    self.lights:claim()
    self:wait(5)
end

-- The eye goes there.
function Story:look(x, z, away)
    self.view = { x, z, away }
    self:fly(x, z, away)
end

function Story:fly(x, z, away, turn, lean)
    self.game.harbour:leave()
    local camera = self.game.camera
    local wish = camera.wish
    wish.x, wish.z, wish.away, wish.turn = (x - 128) / 20, (z - 128) / 20, away, camera:nearestTurn(turn or 0)
    if lean then wish.lean = math.rad(lean) end
end

-- Back to what the chapter shows, or on to that place for whoever is there, unless one of ours is to be picked first.
function Story:seek(place)
    local wish, view = self.game.camera.wish, self.view
    if view and (wish.x ~= (view[1] - 128) / 20 or wish.away ~= view[3]) then return self:fly(table.unpack(view)) end
    if not self.army.isGlowing then self:fly(place.x, place.z, NEAR) end
end

return Story
