-- The colours of both teams on the land. The player's is replaced by the colour that was chosen for the tin soldiers.
local Team, Color = Norq.ArcadeTeam, Engine.Color

return { [Team.PLAYER] = Color(0.184, 0.651, 0.627, 1), [Team.ENEMY] = Color(0.894, 0.404, 0.29, 1) }
