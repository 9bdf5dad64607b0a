-- The card at the lower edge of the screen: a heading, a line below it, and optionally a button. The card's texts are
-- given as keys of the text table.
local Vector2 = Engine.Vector2

local LONGEST, LEFT, RIGHT = 688, 208, 24 -- maximum width; space for the tool list's button on the left; right margin
-- Size of the text below the heading, minus the size of the card. The text is ALONE if there is no button, otherwise it
-- is BESIDE or ABOVE the button.
local ALONE, BESIDE, ABOVE = Vector2(-48, -56), Vector2(-176, -56), Vector2(-48, -108)
local DOUBLE = 0.4 -- seconds for which the button ignores clicks after its text has changed

local Card = {}
Card.__index = Card

-- `onGo` is called for clicks on the button. Right after its text has changed, clicks are ignored: the player may have
-- double-clicked the old text.
function Card.new(screen, onGo)
    local card = screen:Find("Card")
    local function label(name) return card:Find(name):GetComponent(Norq.LocalizationText) end
    local self = setmetatable({ screen = screen, body = card, changed = 0 }, Card)
    self.group, self.go = card:GetComponent(Engine.CanvasGroup), card:Find("Go")
    self.name, self.line, self.label = label("Name"), label("Line"), label("Go/text")
    self.go:GetComponent(Engine.UI.Button).onClick:AddListener(function()
        if Engine.Time.realtimeSinceStartup - self.changed > DOUBLE then onGo() end
    end)
    return self
end

-- Updates the card's texts. `name` is the heading; if it is nil, the card is hidden.
function Card:show(name, line, button)
    local width = self.screen:GetComponent(Engine.RectTransform).rect.width
    local isSame = name == self.shownName and line == self.shownLine and button == self.shownButton
    if isSame and width == self.width then return end
    if button ~= self.shownButton then self.changed = Engine.Time.realtimeSinceStartup end
    self.shownName, self.shownLine, self.shownButton = name, line, button
    self.width = width
    Tweener.alphaCanvas(self.group, name and 1 or 0, 0.3)
    self.group.blocksRaycasts = name ~= nil
    if not name then return end
    self:fit(width, button)
    self.name:Bind(name)
    self.line:Bind(line)
    self.go.sceneObject:SetActive(button ~= nil)
    if button then self.label:Bind(button) end
end

-- On a narrow card, the line wraps, and the button is below it. Text that is still too long gets smaller letters.
function Card:fit(width, button)
    local length = math.min(width - LEFT - RIGHT, LONGEST)
    self.line.transform.sizeDelta = not button and ALONE or length == LONGEST and BESIDE or ABOVE
    self.body.anchoredPosition = Vector2(math.max(LEFT + (length - width) / 2, 0), self.body.anchoredPosition.y)
    self.body.sizeDelta = Vector2(length, length == LONGEST and 80 or button and 156 or 100)
end

return Card
