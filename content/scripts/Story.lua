-- The story: chapters one after the other, each a module that tells, waits and lights a lamp. What burns stays so for the next start.
local Find, Preferences, Vector2, Vector3 = Engine.SceneObject.Find, Engine.Preferences, Engine.Vector2, Engine.Vector3

local NEAR = 5.9 -- how close the eye comes to a pin that was out of sight

local Story = {}
Story.__index = Story

-- `chapters` names them in order. How many lighthouses burn after each is kept with it.
function Story.new(game, chapters)
    local sounds, screen = game.sounds, Find("Story").transform
    local self
    self = setmetatable({
        game = game, chapters = chapters, night = screen:Find("Night"),
        card = require("Card").new(screen, function()
            sounds.click()
            self:go()
        end),
        army = require("Army").new(game.map, sounds), lights = require("Lights").new(game.map), feast = require("Feast").new(game.map),
        goals = { table = game.map.table.transform:Find("Goal"), land = game.map.land.transform:Find("Goal") },
    }, Story)
    self.day = require("Daylight")(game.map, self.lights)
    self.pin = require("Pin").new(screen:Find("Pin"), game.map, function(place, isInSight)
        if game.map:fold() or not isInSight then self:seek(place) else game.map:click(place, true) end
    end)
    self.orders = { click = function(point, isPin) self.army:order(point, isPin) end }
    self.night:GetComponent(Engine.UI.Button).onClick:AddListener(function()
        sounds.click()
        self:showNight(false)
    end)
    Find("View").transform:Find("Area").sceneObject:AddComponent(Norq.Lua.PointerHandler):Attach { OnTouch = function(_, touch)
        if touch.phase == Engine.TouchPhase.Ended then self.isTouched = true end
    end }
    local number = Preferences.GetInt("chapter") + 1
    self:open(chapters[number] and number or 1, true)
    return self
end

function Story:open(number, isReturn)
    self.number, self.next, self.time, self.hasLost = number, number + 1, 0, false
    self.view, self.isAsking = nil, false
    self:tidy()
    local _, lights = table.concat(self.chapters, " ", 1, number - 1):gsub("Light", "") -- for who begins in the middle
    self.lights:burn(Preferences.GetInt("lights" .. (self.chapters[number - 1] or ""), lights))
    self.lights:claim()
    self:point(nil)
    local chapter = self.chapters[number]
    self.heading = "CHAPTER_" .. (chapter or ""):upper()
    self.play = chapter and coroutine.create(function()
        if isReturn and number > 1 and number < #self.chapters then self:ask("RETURN", "GO_ON") end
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
    if self:visit() then return end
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
        Preferences.SetInt("chapter", self.next - 1)
        Preferences.SetInt("lights" .. self.chapters[self.number], self.lights.burning)
        Preferences.SetInt("left" .. self.number, self.army:survivors())
        Preferences.SetInt("raised" .. self.number, self.army.raised)
        Preferences.Save()
        return self:open(self.next)
    end
    local isFine, problem = coroutine.resume(self.play)
    if isFine then return end
    local trace = debug.traceback(self.play, problem)
    self.play = nil -- it stops where it is
    error(trace, 0)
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

-- The card says what to do. One button sends all companies to the pin, if it `canSend`.
function Story:tell(line, canSend) self.told, self.button = "GOAL_" .. line, canSend and "SEND_ALL" or nil end

-- It waits for its button.
function Story:ask(line, button)
    self:tell(line)
    self.button, self.isAsking, self.isAgreed = button, true, false
    self:wait(function() return self.isAgreed end)
    self.isAsking = false
end

function Story:isAway() return self.view ~= nil and not self.isAsking and not self.game.map:isNear(self.game.camera.wish.away) end

-- Whoever tries a tool reads what it does. Whoever has left the land while the story goes on there finds the way back on the card.
function Story:guide()
    local tool = self.game.map.chosen
    if tool then self.card:show(tool.name, tool.line, "BACK")
    elseif self:isAway() then self.card:show(self.heading, "GOAL_AWAY", "GO_BACK")
    else self.card:show(self.told and self.heading, self.told, self.button) end
end

function Story:go()
    if self.game.map.chosen then self.game.map:fold()
    elseif self:isAway() then self:look(table.unpack(self.view))
    elseif self.isAsking then self:agree()
    else self.army:sendAll(self.pin.place) end
end

-- While somebody tries a tool, which has a view of its own, the story waits, and nobody in it falls. True as long as that is so.
function Story:visit()
    local tool, wish = self.game.map.chosen, self.game.camera.wish
    if tool == self.tool then return tool ~= nil end
    self.army.isResting = tool ~= nil
    local isOnField = tool and tool.isOnField or false
    self.game.town:hide(isOnField)
    self.army:hide(isOnField)
    if not self.tool then self.home = { x = wish.x, z = wish.z, away = wish.away, turn = wish.turn, lean = wish.lean } end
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
    self.pin:put(nil)
    self:ask("LOST", "TRY_AGAIN")
    self.next = self.number
end

-- How many of ours saw the end of each chapter.
function Story:showNight(isShown)
    self.night.sceneObject:SetActive(isShown)
    if not isShown then return end
    local chart, values = self.night:Find("Chart"), {}
    for i = 1, 3 do
        local left, raised = Preferences.GetInt("left" .. i + 1), Preferences.GetInt("raised" .. i + 1)
        values[i] = left / math.max(raised, 1)
        chart:Find(i .. "/Count"):GetComponent(Text.RichText).text = left .. " / " .. raised
    end
    chart:Find("Values"):GetComponent(Norq.RadarChartAnimated):SetValues(values)
end

function Story:agree() self.isAgreed = true end

function Story:rest() self.told = nil end

-- A pin shows where, on the land and over that lighthouse of the table; fog gives both free. Without a place there is none.
function Story:point(x, z, light)
    for _, goal in pairs(self.goals) do goal.sceneObject:SetActive(x ~= nil) end
    self.pin:put(x and Vector3(x, Norq.Gameplay.Terrain:GetAltitude(Vector2(x, z)), z))
    if not x then return end
    self.goals.land.position = self.pin.place
    local light = self.lights.lights[light]
    self.goals.land:Find("Light").position = Vector3(light.x, 0, light.z)
    local toy = light.toy
    self.goals.table.position = toy.position
    self.goals.table:Find("Pin").localPosition = Vector3(0, 2.1 * toy.localScale.y, 0)
    self.goals.table:Find("Ring").localScale = Vector3(1, 1, 1) * (toy.localScale.x < 1 and 0.42 or 1) -- round an islet, or round the hill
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

-- Back to what the chapter shows, or on to that place for whoever is there.
function Story:seek(place)
    local wish, view = self.game.camera.wish, self.view
    if view and (wish.x ~= (view[1] - 128) / 20 or wish.away ~= view[3]) then return self:fly(table.unpack(view)) end
    self:fly(place.x, place.z, NEAR)
end

return Story
