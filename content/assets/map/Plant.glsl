// Trees and stones. They fade by dithering, and the tops of trees sway a little in the wind.
#shader Terrain/Plant
#pass Forward
#pass ShadowCaster bias 2
#pass DepthOnly
#property _Color color 1 1 1 1
#property _Wind vector 0 0 0 0
#property _CrossFade float 1
#instance vec4 _MainTex_ST
#instance float _CrossFade
#include Lighting

#ifdef VERTEX
uniform vec4 _Wind;
out vec3 world, normal;
flat out float fade;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    float gust = sin(_Time.x * 1.3 + world.x * 0.2 + world.z * 0.15);
    world.xz += _Wind.xz * (_Wind.w * vertexPosition.y * vertexPosition.y * gust);
    normal = normalToWorld(place, vertexNormal);
    fade = _CrossFade;
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
uniform vec4 _Color;
in vec3 world, normal;
flat in float fade;
out vec4 color;

void main() {
#if !defined(ShadowCaster) && !defined(DepthOnly)
    if (fade < 1.0 && fract(dot(floor(gl_FragCoord.xy), vec2(0.7548777, 0.5698403))) >= fade) discard;
    vec3 n = normalize(normal);
    color = vec4(withFog(_Color.rgb * (sunLight(world, n) + skyLight(n)), world), 1);
#else
    color = vec4(1);
#endif
}
#endif
