-- Three beams cross over the table.
return function(story)
    story.game.camera:approach(0)
    story:ask("END", "PLAY_AGAIN")
    story.next = 1
end
