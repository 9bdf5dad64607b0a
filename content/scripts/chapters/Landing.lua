-- A ship brings the player's companies to the island. A click on the scene skips its arrival.
return function(story)
    local harbour, map, camera = story.game.harbour, story.game.map, story.game.camera
    camera:approach(0)
    story:point(69, 148, 1)
    story:ask("LANDING", "BEGIN")
    story:rest()
    if not harbour.isRequested then harbour:toggle()
    elseif harbour.hasArrived then harbour:arrive() end -- lets another ship arrive
    story:wait(0.5) -- ignores the second half of a double click
    story.isTouched = false
    -- Whether the player has moved the camera away from the harbour.
    local function hasLeft() return not harbour.isRequested or map:isNear(camera.desired.away) end
    story:wait(function() return harbour.hasArrived or story.isTouched or hasLeft() end)
    harbour:leave()
end
