-- Three beams cross over the table.
return function(story)
    story.game.camera:approach(0)
    story:showNight(true)
    -- All lights go out, so it takes two clicks, the second within so many seconds.
    repeat story:ask("END", "PLAY_AGAIN") until story:ask("SURE", "RESTART", 6)
    story:showNight(false)
    story.game.town:clear()
    story.next = 1
end
