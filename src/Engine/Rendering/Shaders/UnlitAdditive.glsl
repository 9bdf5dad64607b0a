#shader Engine/UnlitAdditive
#queue 3000
#tag RenderType Transparent
#pass Forward blend add write off cull none
#include UnlitSurface
