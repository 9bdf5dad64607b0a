-- The card at the lower edge: a heading, a line below it, and perhaps a button. It takes the keys of their texts, and may be told the same again in each frame.
local Card = {}
Card.__index = Card

-- `onGo` hears of the button.
function Card.new(screen, onGo)
    local card = screen:Find("Card")
    local function label(name) return card:Find(name):GetComponent(Norq.LocalizationText) end
    local self = setmetatable({ group = card:GetComponent(Engine.CanvasGroup), go = card:Find("Go"), name = label("Name"), line = label("Line"), label = label("Go/text") }, Card)
    self.go:GetComponent(Engine.UI.Button).onClick:AddListener(onGo)
    return self
end

-- Without a heading there is no card.
function Card:show(name, line, button)
    if name == self.shownName and line == self.shownLine and button == self.shownButton then return end
    self.shownName, self.shownLine, self.shownButton = name, line, button
    Tweener.alphaCanvas(self.group, name and 1 or 0, 0.3)
    self.group.blocksRaycasts = name ~= nil
    if not name then return end
    self.name:Bind(name)
    self.line:Bind(line)
    self.go.sceneObject:SetActive(button ~= nil)
    if button then self.label:Bind(button) end
end

return Card
