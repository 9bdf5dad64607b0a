// Texts: letters in their true size, letters from distance fields for any size and with outlines, and pictures between them.
// An outline of 1 is as wide as the field reaches; a weight above 0 makes letters thicker.
#shader Engine/Text
#queue 3000
#tag RenderType Transparent
#property _Sprites texture white
#property _OutlineColor color 0 0 0 1
#property _OutlineWidth float 0
#property _Weight float 0
#pass Forward blend alpha write off cull none
#include CanvasSurface

#ifdef FRAGMENT
uniform sampler2D _Sprites;
uniform vec4 _OutlineColor;
uniform float _OutlineWidth;
uniform float _Weight;

void main() {
    if (kind > 1.5) {
        color = canvasColor(texture(_Sprites, uv));
        return;
    }
    float cover = texture(_MainTex, uv / vec2(textureSize(_MainTex, 0))).r;
    if (kind < 0.5) {
        color = canvasColor(vec4(1, 1, 1, cover));
        return;
    }
    float edge = 0.5 - _Weight * 0.5, soft = max(fwidth(cover) * 0.7, 1e-4);
    float body = smoothstep(edge - soft, edge + soft, cover), whole = body;
    if (_OutlineWidth > 0.0) {
        float outer = edge - _OutlineWidth * 0.5;
        whole = max(body, smoothstep(outer - soft, outer + soft, cover) * _OutlineColor.a);
    }
    color = canvasColor(vec4(1, 1, 1, whole));
    if (whole > body) color.rgb = mix(_Light.y > 0.5 ? toLight(_OutlineColor.rgb) : _OutlineColor.rgb, color.rgb, body / whole);
}
#endif
