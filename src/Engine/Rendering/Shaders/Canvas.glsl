#shader Engine/Canvas
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha write off cull none
#include CanvasSurface

#ifdef FRAGMENT
void main() { color = canvasColor(canvasTexel(canvasUV())); }
#endif
