// Common part of Engine/Lit and Engine/LitTransparent. Engine/Lit defines SOLID, which makes all pixels opaque.
#property _Color color 1 1 1 1
#property _MainTex texture white
#property _Glow color 0 0 0 0
#property _Shine float 0
#property _Sharpness float 40
#property _LeastAlpha float 0.5
#keyword _HOLES_ON
#include Lighting

#ifdef VERTEX
uniform vec4 _MainTex_ST;
out vec3 world, normal;
out vec4 tint;
out vec2 uv;

void main() {
    mat4 toWorld = objectToWorld();
    world = (toWorld * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(toWorld, vertexNormal);
    tint = vec4(toLight(vertexColor.rgb), vertexColor.a);
    uv = vertexUV.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
uniform vec4 _Color, _Glow;
uniform sampler2D _MainTex;
uniform float _Shine, _Sharpness, _LeastAlpha;
in vec3 world, normal;
in vec4 tint;
in vec2 uv;
out vec4 color;

#ifdef _HOLES_ON
// Raises alpha in smaller mip levels, where leaves blend with the gaps between them:
// otherwise distant trees would be bare and cast no shadows.
bool isHole(float alpha) {
    vec2 size = vec2(textureSize(_MainTex, 0)), x = dFdx(uv) * size, y = dFdy(uv) * size;
    float level = 0.5 * log2(max(min(dot(x, x), dot(y, y)), 1.0));
    return alpha * (1.0 + 0.25 * level) < _LeastAlpha;
}
#endif

void main() {
#if defined(ShadowCaster) || defined(DepthOnly)
#ifdef _HOLES_ON
    if (isHole(texture(_MainTex, uv).a * tint.a * _Color.a)) discard;
#endif
    color = vec4(1);
#else
    vec4 paint = texture(_MainTex, uv) * tint * _Color;
#ifdef _HOLES_ON
    if (isHole(paint.a)) discard;
#endif
    vec3 n = normalize(normal), sun = sunLight(world, n);
    vec3 light = paint.rgb * (sun + skyLight(n)) + _Glow.rgb;
    if (_Shine > 0.0) {
        vec3 toCamera = _CameraPosition.w == 1.0 ? -_CameraForward.xyz : normalize(_CameraPosition.xyz - world);
        light += sun * _Shine * pow(max(dot(n, normalize(_SunDirection.xyz + toCamera)), 0.0), _Sharpness);
    }
    color = vec4(withFog(light, world), paint.a);
#ifdef SOLID
    color.a = 1.0;
#endif
#endif
}
#endif
