-- Crossfades from one view to the next: the camera's current image stays on top of all later ones, and fades out.
local TIME = 0.35

-- `past` is an image as large as the screen, which shows the old view.
return function(lens, past)
    local image, group = past:GetComponent(Engine.UI.RawImage), past:GetComponent(Engine.CanvasGroup)
    local texture
    return function()
        local size = Norq.Platform.GetScreenSize()
        if not texture or texture.width ~= size.x or texture.height ~= size.y then
            if texture then texture:Release() end
            texture = Engine.RenderTexture(size.x, size.y, 24)
            image.texture = texture
        end
        lens.targetTexture = texture
        lens:Render()
        lens.targetTexture = nil
        Tweener.cancel(past.sceneObject)
        past.sceneObject:SetActive(true)
        group.alpha = 1
        Tweener.alphaCanvas(group, 0, TIME):setOnComplete(function() past.sceneObject:SetActive(false) end)
    end
end
