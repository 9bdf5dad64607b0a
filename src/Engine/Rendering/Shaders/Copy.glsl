#shader Engine/Copy
#pass Copy cull none depth always write off
#property _MainTex texture white
#include Screen

#ifdef FRAGMENT
uniform sampler2D _MainTex;
in vec2 uv;
out vec4 color;
void main() { color = texture(_MainTex, uv); }
#endif
