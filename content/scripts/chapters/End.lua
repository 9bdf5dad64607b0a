-- The end of the story: the beams of all three lighthouses cross over the toy island.
return function(story)
    story.game.camera:approach(0)
    story:showNight(true)
    -- Restarting takes two clicks, the second within six seconds, because the player loses all progress.
    repeat story:ask("END", "PLAY_AGAIN") until story:ask("SURE", "RESTART", 6)
    story:showNight(false)
    story.game.town:clear()
    story.next = 1
end
