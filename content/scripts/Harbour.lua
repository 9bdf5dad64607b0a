-- The harbour, where a ship may arrive.
local Find = Engine.SceneObject.Find

local Harbour = {}
Harbour.__index = Harbour

function Harbour.new(sounds)
    local self = setmetatable({ director = Find("Table/Arrival"):GetComponent(Engine.Playables.PlayableDirector), ship = Find("Table/Ship").transform,
        caption = Find("Caption"):GetComponent(Engine.CanvasGroup) }, Harbour)
    local berth, turn = self.ship.localPosition, self.ship.localRotation
    Norq.LuaExtensions.SetTimelineEventTrackMonitor(self.director, function(_, label) sounds[label]() end)
    -- However it ends, the ship lies at its jetty and nothing is left on the screen.
    self.director.stopped:AddListener(function()
        self.caption.alpha = 0
        self.ship.localPosition, self.ship.localRotation = berth, turn
    end)
    return self
end

-- Takes five seconds.
function Harbour:arrive()
    self.director:Stop()
    self.caption:GetComponentInChildren(Norq.LocalizationText):Bind("ARRIVAL")
    self.director:Play()
end

return Harbour
