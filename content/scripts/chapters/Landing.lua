-- A ship brings our companies to the island. A click anywhere comes ashore at once.
return function(story)
    local harbour = story.game.harbour
    story.game.camera:approach(0)
    story:point(69, 148, 1)
    story:ask("LANDING", "BEGIN")
    story:rest()
    if not harbour.isWished then harbour:toggle()
    elseif harbour.hasArrived then harbour:arrive() end -- another ship
    story.isTouched = false
    story:wait(function() return harbour.hasArrived or story.isTouched end)
    harbour:leave()
end
