#shader Engine/UnlitTransparent
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha write off cull none
#include UnlitSurface
