-- The colours of both teams. The player can choose another colour for their own team; Tray.lua then changes this table.
local Team, Color = Norq.ArcadeTeam, Engine.Color

return { [Team.PLAYER] = Color(0.184, 0.651, 0.627, 1), [Team.ENEMY] = Color(0.894, 0.404, 0.29, 1) }
