-- Three beams cross over the table.
return function(story)
    story.game.camera:approach(0)
    story:showNight(true)
    story:ask("END", "PLAY_AGAIN")
    story:showNight(false)
    story.next = 1
end
