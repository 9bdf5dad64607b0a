// Adds a layer of clouds to the sun's cookie, a texture that lets light pass where it is white.
#shader Shaders/CloudShadow
#pass Subtract cull none depth always write off
#pass MultiplyInverse cull none depth always write off
#property _MainTex texture white
#property _MaskTex texture white
#property _MaskTex_ST vector 1 1 0 0
#property _MaskParams vector 0 0 0.5 0.5
#property _MaskOpacity float 1
#include Screen

#ifdef FRAGMENT
uniform sampler2D _MainTex, _MaskTex;
uniform vec4 _MaskTex_ST;       // tiling and offset
uniform vec4 _MaskParams;       // drift, coverage, and softness of the edges
uniform float _MaskOpacity;
in vec2 uv;
out vec4 color;

void main() {
    float light = texture(_MainTex, uv).r;
    float cloud = texture(_MaskTex, uv * _MaskTex_ST.xy + _MaskTex_ST.zw - _MaskParams.xy).r;
    float soft = max(_MaskParams.w, 0.01) * 0.5, edge = mix(1.0 + soft, -soft, _MaskParams.z);
    float shade = smoothstep(edge - soft, edge + soft, cloud) * _MaskOpacity;
#ifdef Subtract
    color = vec4(light - shade);
#else
    color = vec4(light * (1.0 - shade));
#endif
}
#endif
