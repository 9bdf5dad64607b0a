-- The view of the toy island's harbour. Whenever the camera goes there, a ship arrives. Drags move the camera within a
-- small area.
local Find, Vector3 = Engine.SceneObject.Find, Engine.Vector3

local Harbour = {}
Harbour.__index = Harbour

function Harbour.new(camera, sounds, button)
    local self = setmetatable({ isRequested = false, camera = camera, click = sounds.click }, Harbour)
    self.label = button:Find("text"):GetComponent(Norq.LocalizationText)
    self.caption = Find("Caption"):GetComponent(Engine.CanvasGroup)
    self.director = Find("Table/Arrival"):GetComponent(Engine.Playables.PlayableDirector)
    self.view = Find("HarbourAir").transform:GetChild(0)
    self.home = self.view.position
    self.virtualCamera = self.view:GetComponent(Rig.VirtualCamera)
    self.confiner = self.view:GetComponent(Rig.Confiner)
    self.label:Bind("HARBOUR")
    button:GetComponent(Engine.UI.Button).onClick:AddListener(function()
        self.click()
        self:toggle()
    end)

    local ship = Find("Table/Ship").transform
    local berth, turn = ship.localPosition, ship.localRotation
    Norq.LuaExtensions.SetTimelineEventTrackMonitor(self.director, function(_, label) sounds[label]() end)
    -- When the ship's arrival ends or is interrupted, puts the ship at its jetty and hides the caption.
    self.director.stopped:AddListener(function()
        self.caption.alpha, self.hasArrived = 0, true
        ship.localPosition, ship.localRotation = berth, turn
    end)
    return self
end

function Harbour:toggle()
    self.isRequested = not self.isRequested
    self.hasArrived = false -- so that the story waits for the next ship
    self.label:Bind(self.isRequested and "TABLE" or "HARBOUR")
    -- Shows the whole toy island, from the harbour's side or from the usual one.
    self.camera:approach(self.isRequested and -2.7 or 0)
end

function Harbour:leave()
    if self.isRequested then self:toggle() end
end

-- Lets a ship arrive, which takes five seconds.
function Harbour:arrive()
    self.director:Stop()
    self.caption:GetComponentInChildren(Norq.LocalizationText):Bind("ARRIVAL")
    self.hasArrived = false
    self.director:Play()
end

function Harbour:open(isOpen)
    local turn = self.view.rotation
    -- Copies the camera's lens settings. This also moves and rotates the view, so it is put back afterwards.
    Norq.LuaExtensions.SyncVirtualCamera(self.camera.lens, self.virtualCamera)
    self.view:SetPositionAndRotation(self.home, turn)
    self.view.sceneObject:SetActive(isOpen)
    self.camera.guide = isOpen and self or nil
    if isOpen then self:arrive() else self.director:Stop() end
end

function Harbour:drag(x, y)
    self.view:Translate(Vector3(x * -0.012, 0, 0))
    local ahead = self.view.forward
    self.view.position = self.view.position - Vector3(ahead.x, 0, ahead.z) * (y * 0.012)
end

function Harbour:advance()
    local isOpen = self.camera.guide == self
    if self.isRequested ~= isOpen and not self.camera.map.isOpen then self:open(self.isRequested) end
    -- The confiner keeps the camera inside a box. If it has displaced the camera, the next drag starts from the
    -- displaced position.
    local camera = self.camera
    local isAtRest = isOpen and not camera.brain.IsBlending and not camera.last
    if isAtRest and self.confiner:CameraWasDisplaced(self.virtualCamera) then
        self.view.position = camera.lens.transform.position
        -- Removes the confiner and adds it again, which resets it. Otherwise it would add its old displacement to the
        -- new position.
        self.virtualCamera:RemoveExtension(self.confiner)
        self.virtualCamera:AddExtension(self.confiner)
    end
end

return Harbour
