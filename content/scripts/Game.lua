-- The game: starts the scripts for the toy island, the playable land and the menus, and updates them.
local Find = Engine.SceneObject.Find

-- The story's chapters, in order.
local CHAPTERS = { "Landing", "HarbourLight", "HillLight", "RockLight", "End" }

local Game = {}
Game.__index = Game

-- Called when Esc is pressed. Closes the topmost panel, or deselects the selected company if none is open.
function Game:putAway()
    if self.book.screen.activeSelf then self.book:close()
    elseif self.menu.card.sceneObject.activeSelf then self.menu:toggle()
    elseif not self.map:fold() and self.story then self.story.army:pick(nil) end
end

function Game:Update()
    if Engine.Input.GetKeyDown("escape") then self:putAway() end
    self.fit()
    self.table:advance()
    self.camera:advance()
    self.harbour:advance()
    self.quay:advance()
    self.borders()
    if self.story then self.story:advance() end
    if self.map.isOpen then
        self.map:advance()
        self.levels()
        self.flags:advance()
        self.battle:advance()
        self.company:advance()
        self.siege()
        self.fog:advance()
        self.ways()
        self.causeway:advance()
        self.bridge:advance()
        self.places()
        self.healer()
        self.parade:advance()
        self.range:advance()
        self.lanes()
    end
    if self.tester and coroutine.status(self.tester) ~= "dead" then
        local isFine, problem = coroutine.resume(self.tester)
        if not isFine then
            os.exit(false) -- ends the program with an error, for the process that started it
            error(debug.traceback(self.tester, problem), 0)
        end
    end
end

function Game:LateUpdate() self.map:darken() end

-- Called when the start screen fades out.
function Game:begin()
    self.camera:approach(0)
    self.menu:show()
    self.story = require("Story").new(self, CHAPTERS)
    local tester = Norq.Platform.GetGameConfig("demo.script")
    if tester then self.tester = coroutine.create(function() require(tester)(self) end) end
end

return function()
    local sounds = require("Sounds")()
    local lens = Find("Eyes/Camera"):GetComponent(Engine.Camera)
    local game = setmetatable({ sounds = sounds }, Game)
    game.table = require("Table").new(sounds)
    local map = require("Map").new(lens)
    local land, tools = map.land.transform, map.tools.transform
    local view, signs = Find("View").transform, land:Find("Signs")
    game.map = map
    game.camera = require("Camera").new(view, lens, map)
    game.menu = require("Menu").new(Find("Menu").transform, sounds)
    game.book = require("Book").new(lens, view, sounds.click)
    game.levels = require("Levels")(tools:Find("Levels"), game.camera)
    game.harbour = require("Harbour").new(game.camera, sounds, Find("Menu/Harbour").transform)
    local soldier = game.table.soldiers[1]
    game.flags = require("Flags").new(map, Find("Flag"), soldier:GetComponent(Engine.Renderer).sharedMaterial)
    game.battle = require("Battle").new(map)
    game.siege = require("Siege")(map)
    game.company = require("Company")(map, sounds)
    game.town = require("Town").new(map)
    require("Quarter")(map)
    game.fog = require("Fog").new(map)
    game.healer = require("Healer")(land:Find("Waste"))
    game.parade = require("Parade").new(map)
    game.quay = require("Quay").new(game)
    game.range = require("Range").new(map)
    game.lanes = require("Lanes")(map)
    game.places = require("Places")(map, tools:Find("Place"))
    game.ways = require("Ways")(map, signs)
    game.causeway = require("Causeway").new(map)
    game.bridge = require("Causeway").offer(map)
    game.fit = require("Narrow")(map, game.menu.transform, game.book.screen.transform:Find("Cover"))
    game.borders = require("Borders")(map, signs)
    require("Tray")(Find("Tray").transform, game.table, sounds.click)
    require("Figures")(Find("FigureBox/Places").transform, view, lens, game.book)
    Engine.SceneObject("Game"):AddComponent(Norq.Lua.Behaviour):Attach(game)
    return game
end
