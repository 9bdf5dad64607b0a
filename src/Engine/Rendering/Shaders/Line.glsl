#shader Engine/Line
#queue 3900
#property _DepthTest float 4
#tag RenderType Transparent
#pass Forward blend alpha write off cull none depth [_DepthTest]
#include UnlitSurface
