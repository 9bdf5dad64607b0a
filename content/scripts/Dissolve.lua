-- Crossfades from one view to the next: the camera's current image stays on top of all later ones, and fades out.
local TIME = 0.35

-- `past` is an image as large as the screen, which shows the old view.
return function(lens, past)
    local image, group = past:GetComponent(Engine.UI.RawImage), past:GetComponent(Engine.CanvasGroup)
    local picture
    return function()
        local size = Norq.Platform.GetScreenSize()
        if not picture or picture.width ~= size.x or picture.height ~= size.y then
            if picture then picture:Release() end
            picture = Engine.RenderTexture(size.x, size.y, 24)
            image.texture = picture
        end
        lens.targetTexture = picture
        lens:Render()
        lens.targetTexture = nil
        Tweener.cancel(past.sceneObject)
        past.sceneObject:SetActive(true)
        group.alpha = 1
        Tweener.alphaCanvas(group, 0, TIME):setOnComplete(function() past.sceneObject:SetActive(false) end)
    end
end
