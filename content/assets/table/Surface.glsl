// The surfaces of the table and of the toy island on it: wood, water and felt.
#shader Table/Surface
#pass Forward
#pass ShadowCaster bias 2
#pass DepthOnly
#property _Color color 1 1 1 1
// x and y: world x and z of the table's centre. z: scale; 1 for the table itself, 20 for its copy around the playable map.
#property _Place vector 0 0 1 0
#keyword _WOOD_ON _WATER_ON _FELT_ON
#include Lighting

#ifdef VERTEX
out vec3 world, normal;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
uniform vec4 _Color, _Place;
in vec3 world, normal;
out vec4 color;

float hash(vec2 p) { return fract(sin(dot(p, vec2(41.3, 289.1))) * 43758.5453); }
float noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(hash(i), hash(i + vec2(1, 0)), f.x), mix(hash(i + vec2(0, 1)), hash(i + vec2(1, 1)), f.x), f.y);
}

// Returns the coast's distance from the island's centre at an angle, as a multiple of its average. The land's mesh has
// the same shape.
float coast(float angle) {
    return 1.0 + 0.11 * sin(2.0 * angle + 1.0) + 0.07 * sin(3.0 * angle + 2.1) + 0.035 * sin(7.0 * angle);
}

void main() {
#if defined(ShadowCaster) || defined(DepthOnly)
    color = vec4(1);
#else
    vec3 n = normalize(normal), paint = _Color.rgb;
    float shine = 0.0, dark = 0.0;
    vec2 at = (world.xz - _Place.xy) / _Place.z;
#if defined(_WOOD_ON)
    float plank = floor(at.y / 1.7);
    float grain = noise(vec2(at.x * 0.5 + plank * 13.0, at.y * 9.0)) * 0.6 + noise(vec2(at.x * 1.5, at.y * 40.0)) * 0.4;
    float gap = smoothstep(0.0, 0.035, abs(fract(at.y / 1.7) - 0.5) * -1.7 + 0.85);
    paint *= (0.72 + 0.35 * grain) * (0.85 + 0.3 * hash(vec2(plank, 3.0))) * mix(0.35, 1.0, gap);
    shine = 0.1;
    dark = smoothstep(6.5, 20.0, length(at));       // darkness of the room around the table
#elif defined(_WATER_ON)
    float reach = length(at) - 4.75 * coast(atan(at.x, at.y));
    float wave = sin(reach * 7.0 + _Time.x * 1.2 + noise(at * 1.4) * 2.0);
    float rim = smoothstep(0.55, 1.0, wave) * smoothstep(1.5, 0.0, reach);
    paint = mix(paint, vec3(0.28, 0.50, 0.52), smoothstep(1.3, 0.0, reach) * 0.55 + rim * 0.5);
    // Whether this is the water around the playable map. It needs finer highlights, or they would look as large as boats.
    bool isNear = _Place.z > 1.0;
    float ripple = noise(at * vec2(5.0, 13.0) * (isNear ? 5.0 : 1.0) - _Time.x * 0.3);
    n = normalize(n + vec3(noise(at * 3.0 + _Time.x * 0.4) - 0.5, 0, ripple - 0.5) * 0.16);
    float stroke = isNear ? 0.4 * smoothstep(0.65, 1.0, ripple) : smoothstep(0.78, 0.85, ripple);
    shine = 0.09 + 0.3 * stroke;    // a faint reflection of the sun with bright strokes
#elif defined(_FELT_ON)
    paint *= 0.88 + 0.24 * noise(world.xz * 26.0) * noise(world.xz * 5.0 + 3.0) + 0.06 * noise(world.xz * 1.5);
#endif
    vec3 sun = sunLight(world, n), toEye = normalize(_CameraPosition.xyz - world);
    float glint = pow(max(dot(n, normalize(_SunDirection.xyz + toEye)), 0.0), 40.0);
    vec3 light = paint * (sun + skyLight(n)) + sun * shine * glint;
    color = vec4(withFog(mix(light, vec3(0.012, 0.022, 0.032), dark), world), 1);
#endif
}
#endif
