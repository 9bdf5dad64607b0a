#shader Engine/TextOutlined
#queue 3000
#tag RenderType Transparent
#property _OutlineColor color 0 0 0 1
#property _OutlineWidth float 0.5
#pass Outline blend alpha write off cull none
#pass Forward blend alpha write off cull none
#include TextSurface
