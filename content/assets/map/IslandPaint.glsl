// Paints the ground into a page of its virtual texture.
// _Control says where there is felt (red), sand (green) or rock (blue).
#shader Island/Paint
#pass Paint cull none depth always write off
#instance mat4 _ObjectToVirtualTexture
#instance vec4 _UvToWorld
#property _Control texture black
#property _Size vector 256 256 0 0
#include Common

#ifdef VERTEX
out vec2 at;

void main() {
    at = vertexUV.xy * _UvToWorld.xy + _UvToWorld.zw;
    gl_Position = _ObjectToVirtualTexture * vec4(vertexPosition, 1);
}
#else
uniform sampler2D _Control;
uniform vec4 _Size;
in vec2 at;
layout(location = 0) out vec4 color;
layout(location = 1) out vec4 normal;

float hash(vec2 p) { return fract(sin(dot(p, vec2(41.3, 289.1))) * 43758.5453); }
float noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(hash(i), hash(i + vec2(1, 0)), f.x), mix(hash(i + vec2(0, 1)), hash(i + vec2(1, 1)), f.x), f.y);
}

void main() {
    vec4 cover = texture(_Control, at / _Size.xy);
    float fine = noise(at * 6.0), wide = noise(at * 0.35 + 3.0), grain = noise(at * vec2(2.0, 14.0));
    // Materials meet in sharp but slightly ragged lines, like pieces of cut paper.
    vec4 k = smoothstep(0.45, 0.55, cover + (fine - 0.5) * 0.06);
    vec3 paint = vec3(0.07, 0.21, 0.25) * (0.9 + 0.2 * wide);
    paint = mix(paint, vec3(0.69, 0.52, 0.27) * (0.92 + 0.12 * fine), k.g);
    paint = mix(paint, vec3(0.155, 0.275, 0.115) * (0.82 + 0.22 * fine * wide + 0.1 * grain), k.r);
    color = vec4(mix(paint, vec3(0.105, 0.135, 0.165) * (0.8 + 0.3 * grain), k.b), 1);
    vec2 slope = vec2(noise(at * 6.0 + vec2(0.3, 0)), noise(at * 6.0 + vec2(0, 0.3))) - fine;
    slope *= 0.25 * max(k.r, k.g);
    normal = vec4(0.5 - slope, 1, 1);
}
#endif
