#shader Engine/Text
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha write off cull none
#include TextSurface
