#shader Engine/LitTransparent
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha write off
#include LitSurface
