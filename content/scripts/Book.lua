-- The almanac: a book beside the toy island that describes the tin figures. A click on it opens it, and a click beside
-- it closes it.
local Find, Vector3, UI = Engine.SceneObject.Find, Engine.Vector3, Engine.UI
local ENTRIES = loadblt("Tables.Almanac")
local SKILLS = { "power", "reach", "pace", "heart", "wits" }

local Book = {}
Book.__index = Book

local function text(key) return Norq.Framework.Localization:GetText("LC_" .. key) end

-- `click` plays the sound of a click. `view` has a transparent surface behind all panels, which receives the clicks on
-- objects of the scene, such as the book.
function Book.new(lens, view, click)
    local screen = Find("Almanac")
    local left, right = screen.transform:Find("Cover/Left"), screen.transform:Find("Cover/Right")
    local portrait = left:Find("Portrait")
    local self = setmetatable({ lens = lens, screen = screen, click = click, entries = {} }, Book)
    self.body = Find("Table/Book"):GetComponent(Engine.Collider)
    self.name = left:Find("Name"):GetComponent(Text.RichText)
    self.story = left:Find("Story"):GetComponent(Norq.RichTextEffect)
    self.portrait = portrait:GetComponent(UI.Image)
    self.portraits = portrait:GetComponent(Norq.SpriteList)
    self.flakes = portrait:GetComponent(Engine.Animation)
    self.next = left:Find("Next"):GetComponent(UI.Image)
    self.values = right:Find("Chart/Values"):GetComponent(Norq.RadarChartAnimated)
    view:Find("Area").sceneObject:AddComponent(Norq.Lua.PointerHandler):Attach(self)
    for _, button in ipairs { screen.transform:Find("Beside"), right:Find("Close") } do
        button:GetComponent(UI.Button).onClick:AddListener(function() self:close() end)
    end
    right:Find("Turn"):GetComponent(UI.Button).onClick:AddListener(function() self:turn(self.page % #ENTRIES + 1) end)
    left:Find("Story"):GetComponent(Norq.OpenHyperlink).clickEvent:AddListener(function(name)
        for page, entry in ipairs(ENTRIES) do
            if entry.name == name then self:turn(page) end
        end
    end)
    local pattern = right:Find("List/Names/Entry").sceneObject
    for page in ipairs(ENTRIES) do
        local entry = page == 1 and pattern or Engine.Object.Instantiate(pattern, pattern.transform.parent)
        entry:GetComponent(UI.Button).onClick:AddListener(function() self:turn(page) end)
        self.entries[page] = entry
    end
    screen:SetActive(false)
    return self
end

function Book:OnTouch(touch)
    if touch.phase ~= Engine.TouchPhase.Ended or not self.body.sceneObject.activeInHierarchy then return end
    local ray = self.lens:ScreenPointToRay(Vector3(touch.position.x, touch.position.y, 0))
    if self.body:Raycast(ray, nil, 100) then self:open() end
end

function Book:open(page)
    self.click()
    self.screen:SetActive(true)
    for page, entry in ipairs(self.entries) do
        local label = entry.transform:Find("text"):GetComponent(Text.RichText)
        label.text = text("BOOK_" .. ENTRIES[page].name:upper())
    end
    Tweener.alphaCanvas(self.screen:GetComponent(Engine.CanvasGroup), 1, 0.2)
    self:show(page or self.page or 1)
end

function Book:close()
    self.click()
    local fading = Tweener.alphaCanvas(self.screen:GetComponent(Engine.CanvasGroup), 0, 0.2)
    fading:setOnComplete(function() self.screen:SetActive(false) end)
end

function Book:turn(page)
    if page == self.page then return end
    self.click()
    self:show(page)
end

function Book:show(page)
    local entry, values = ENTRIES[page], {}
    for i, skill in ipairs(SKILLS) do values[i] = entry[skill] / 100 end
    for i, other in ipairs(self.entries) do other:GetComponent(Norq.ColorList):Use(i == page and "open" or "plain") end
    self.name.text = text("BOOK_" .. entry.name:upper())
    self.story:RunTypewriter(text("STORY_" .. entry.name:upper()), 60)
    self.values:SetValues(values)
    if page ~= self.page then self:dissolve(entry.name) end
    self.page = page
end

-- Dissolves the old portrait, which is in front of the new one.
function Book:dissolve(name)
    Tweener.cancel(self.portrait.sceneObject)
    self:settle()
    self.portraits:Use(name, self.next)
    self.flakes:Play()
    Tweener.delayedCall(self.portrait.sceneObject, 0.8, function() self:settle() end)
end

function Book:settle()
    self.portrait.sprite = self.next.sprite
    self.flakes:Rewind()
    self.flakes:Sample()
    self.flakes:Stop()
end

return Book
