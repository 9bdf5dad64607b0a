-- The end: three beams cross over the table.
return function(story)
    story.game.camera:approach(0)
    story:showNight(true)
    -- It takes two clicks, the second within some seconds, because all lights go out.
    repeat story:ask("END", "PLAY_AGAIN") until story:ask("SURE", "RESTART", 6)
    story:showNight(false)
    story.game.town:clear()
    story.next = 1
end
