// The last step of a picture: from light to what a screen shows.
#shader Engine/Finish
#pass Finish cull none depth always write off
#pass OnTop cull none depth always write off blend premultiplied
#keyword _CURVE_ON _ENCODE_ON
#property _MainTex texture black
#property _Tint color 1 1 1 1
#property _Exposure float 1
#property _Contrast float 1
#property _Saturation float 1
#property _Vignette float 0
#include Screen

#ifdef FRAGMENT
uniform sampler2D _MainTex;
uniform vec4 _Tint;
uniform float _Exposure, _Contrast, _Saturation, _Vignette;
in vec2 uv;
out vec4 color;

void main() {
    color = texture(_MainTex, uv);
#ifdef _CURVE_ON
    vec3 c = color.rgb * _Tint.rgb * (_Exposure * (1.0 - _Vignette * dot(uv - 0.5, uv - 0.5)));
    c = c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14);          // a soft shoulder for what is bright
    c = mix(vec3(dot(c, vec3(0.2126, 0.7152, 0.0722))), c, _Saturation);
    color.rgb = clamp((c - 0.18) * _Contrast + 0.18, 0.0, 1.0);
#endif
#ifdef _ENCODE_ON
    vec3 l = clamp(color.rgb, 0.0, 1.0);
    color.rgb = mix(l * 12.92, 1.055 * pow(l, vec3(1.0 / 2.4)) - 0.055, greaterThan(l, vec3(0.0031308)));
#endif
}
#endif
