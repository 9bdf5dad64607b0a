// The land as drawn from far away: like a map that is printed on paper in a few flat colours, with inked outlines.
#shader Terrain/Paper
#pass Forward blend alpha
#property _Color color 1 1 1 1
#property _Size vector 256 256 0 0
#property _Lake vector 128 128 127 30
#instance vec4 _MainTex_ST
#instance float _CrossFade
#keyword _WATER_ON _THING_ON
#queue 1960
#include Lighting
#include Steep

#ifdef FRAGMENT
uniform sampler2D _VTControl;
uniform vec4 _Color, _Size;
// The lake around the land. x and y: centre. z: radius. w: width of the outer ring, which fades to a plain colour.
uniform vec4 _Lake;
out vec4 color;

float ink(float cover) { return 1.0 - smoothstep(0.0, 0.045, abs(cover - 0.5)); }

void main() {
    vec3 print = vec3(0.66, 0.52, 0.31);
    vec4 cover = texture(_VTControl, ground / _Size.xy);
#if defined(_WATER_ON)
    float inside = (_Lake.z - distance(world.xz, _Lake.xy)) / _Lake.w;
    if (inside < 0.0) discard;
    float waves = smoothstep(0.82, 0.95, sin(ground.y * 0.9 + sin(ground.x * 0.12) * 2.2));
    print = mix(vec3(0.045, 0.16, 0.235), vec3(0.24, 0.45, 0.48), cover.g) * (1.0 + waves * 0.15);
    print = mix(vec3(0.05, 0.2, 0.28), print, min(inside, 1.0));
#elif defined(_THING_ON)
    print = vec3(0.72, 0.50, 0.30);
#else
    print = mix(print, vec3(0.25, 0.37, 0.17), step(0.5, cover.r));
    print = mix(print, vec3(0.24, 0.28, 0.32), step(0.5, cover.b));
    float lines = max(ink(cover.r), ink(cover.b));
    float hatch = step(0.72, fract((ground.x + ground.y) * 0.28)) * step(0.5, cover.b) * 0.25;
    print = mix(print, vec3(0.07, 0.09, 0.11), max(lines * 0.8, hatch));
#endif
    vec3 n = normalize(normal);
    color = vec4(withFog(print * (0.4 * sunLight(world, n) + 0.75 * skyLight(n) + 0.05), world), _Color.a);
}
#endif
