// Draws a video frame into an area of the target. The rest of the target stays unchanged.
#shader Engine/Film
#pass Film cull none depth always write off blend alpha
#property _MainTex texture black
#property _Area vector 1 1 0 0
#property _Alpha float 1
#include Screen

#ifdef FRAGMENT
uniform sampler2D _MainTex;
uniform vec4 _Area;
uniform float _Alpha;
in vec2 uv;
out vec4 color;
void main() {
    vec2 filmUV = uv * _Area.xy + _Area.zw;
    if (any(lessThan(filmUV, vec2(0))) || any(greaterThan(filmUV, vec2(1)))) discard;
    color = vec4(texture(_MainTex, filmUV).rgb, _Alpha);
}
#endif
