// Draws tin figures in three kinds of passes: lit by the sun, visible through objects in front of them, and as shadow
// casters.
#include Figure

#ifdef VERTEX
out vec3 world;
flat out vec3 normal;
flat out vec4 paint;
flat out vec3 flash;
#ifdef DISSOLVES
out vec3 own;
flat out float dissolved;
#endif

void main() {
    mat4 place = posed();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    vec3 tin = mix(_ColorPalette.rgb, vertexColor.rgb, vertexColor.a); // vertices with alpha 0 have the team's colour
    paint = vec4(toLight(tin), _Color.a);
    flash = _Color.rgb * 2;
#ifdef DISSOLVES
    own = vertexPosition;
    dissolved = _SampleParams.w;
#endif
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
uniform float _Shine;
in vec3 world;
flat in vec3 normal;
flat in vec4 paint;
flat in vec3 flash;
out vec4 color;

#ifdef DISSOLVES
in vec3 own;
flat in float dissolved;

// Discards flakes of a dissolving figure. Returns the glow of the flakes that disappear next.
float flakes() {
    vec3 cell = floor(own * 28.0);
    float left = fract(sin(dot(cell, vec3(12.9898, 78.233, 37.719))) * 43758.5453) - dissolved;
    if (left < 0.0) discard;
    return dissolved > 0.0 ? clamp(1.0 - left * 8.0, 0.0, 1.0) : 0.0;
}
#endif

void main() {
    float glow = 0.0;
#ifdef DISSOLVES
    if (dissolved > 0.0) glow = flakes();
#endif
#if defined(ShadowCaster)
    // Dithers the shadow of a transparent figure. The soft edges of shadows blur the pattern.
    if (paint.a <= fract(dot(mod(floor(gl_FragCoord.xy), 2.0), vec2(0.5, 0.75)))) discard;
    color = vec4(1);
#elif defined(Behind)
    color = vec4(paint.rgb * 0.6, 0.45 * paint.a);
#else
    vec3 n = normalize(normal), sun = sunLight(world, n);
    vec3 light = paint.rgb * (sun + skyLight(n)) + flash + vec3(1.0, 0.55, 0.2) * glow;
    vec3 toEye = normalize(_CameraPosition.xyz - world);
    light += sun * _Shine * pow(max(dot(n, normalize(_SunDirection.xyz + toEye)), 0.0), 30.0);
    color = vec4(withFog(light, world), paint.a);
#endif
}
#endif
