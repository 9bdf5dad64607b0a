// Draws new houses only inside a circle, which reveals them as it grows, and hides them as it shrinks. Houses near the
// circle's edge glow.
#shader Terrain/Reveal
#pass Forward
#pass ShadowCaster bias 2
#pass DepthOnly
#property _Color color 1 1 1 1
#property _MainTex texture white
#property _TargetCenter vector 0 0 0 0
#property _InOutRadius float 0
#property _OutInRadius float 0
#include Lighting

#ifdef VERTEX
uniform vec4 _MainTex_ST;
out vec3 world, normal;
out vec2 uv;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    uv = vertexUV.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
uniform vec4 _Color, _TargetCenter;
uniform sampler2D _MainTex;
uniform float _InOutRadius, _OutInRadius;
in vec3 world, normal;
in vec2 uv;
out vec4 color;

void main() {
    float away = distance(world.xz, _TargetCenter.xy);
    if (away > _InOutRadius) discard;
#if defined(ShadowCaster) || defined(DepthOnly)
    color = vec4(1);
#else
    vec3 n = normalize(normal), paint = (texture(_MainTex, uv) * _Color).rgb;
    float glow = clamp((away - _OutInRadius) / max(_InOutRadius - _OutInRadius, 0.001), 0.0, 1.0);
    vec3 light = paint * (sunLight(world, n) + skyLight(n));
    color = vec4(withFog(mix(light, vec3(1.0, 0.72, 0.35) * (0.6 + 0.9 * glow), glow * glow), world), 1);
#endif
}
#endif
