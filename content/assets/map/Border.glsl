// Borders and what they enclose, over everything that stands there: outlines are a broad line with a thin one beside it, both on
// the owner's side, so that neighbours keep theirs apart; lines between friends are dashes.
#shader Terrain/Border
#queue 2980
#tag RenderType Transparent
#pass Forward blend alpha write off cull none depth always
#property _Color color 1 1 1 1
#property _Tint color 1 1 1 1
#keyword _AREA_ON _DASHES_ON
#include Common

#ifdef VERTEX
out vec2 uv;
out float fade;

void main() {
    uv = vertexUV.xy;
    fade = vertexColor.a;
    gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1));
}
#else
uniform vec4 _Color, _Tint;
in vec2 uv;
in float fade;
out vec4 color;

float band(float from, float to) {
    float soft = fwidth(uv.y);
    return smoothstep(from - soft, from + soft, uv.y) * (1.0 - smoothstep(to - soft, to + soft, uv.y));
}

void main() {
#if defined(_AREA_ON)
    float cover = 1.0;
#elif defined(_DASHES_ON)
    float cover = band(0.38, 0.62) * step(fract(uv.x * 0.4), 0.6) * fade;
#else
    float cover = max(band(0.22, 0.48), band(0.06, 0.13));
#endif
    color = vec4(_Tint.rgb, _Tint.a * _Color.a * cover);
}
#endif
