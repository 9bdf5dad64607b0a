// Borders of regions: a double line, or dashes between regions of the same owner.
#shader Terrain/Border
#queue 2980
#tag RenderType Transparent
#pass Forward blend alpha write off cull none
#property _Color color 1 1 1 1
#property _Tint color 1 1 1 1
#keyword _DASHES_ON
#include Common

#ifdef VERTEX
out vec2 uv;
out float fade;

void main() {
    uv = vertexUV.xy;
    fade = vertexColor.a;
    vec4 world = objectToWorld() * vec4(vertexPosition, 1);
    gl_Position = _ViewProjection * world;
    // Adds a depth bias towards the camera, so that houses, trees and slopes close in front of the border don't hide it.
    vec3 way = _CameraPosition.xyz - world.xyz;
    vec4 nearer = _ViewProjection * vec4(world.xyz + way * min(7.0 / length(way), 0.5), 1);
    gl_Position.z = nearer.z / nearer.w * gl_Position.w;
}
#else
uniform vec4 _Color, _Tint;
in vec2 uv;
in float fade;
out vec4 color;

float band(float from, float to) {
    float soft = fwidth(uv.y);
    return smoothstep(from - soft, from + soft, uv.y) * (1.0 - smoothstep(to - soft, to + soft, uv.y));
}

void main() {
#ifdef _DASHES_ON
    float cover = band(0.38, 0.62) * step(fract(uv.x * 0.4), 0.6) * fade;
#else
    // Both lines are on the owner's side, so that the borders of neighbouring regions don't overlap.
    float cover = max(band(0.22, 0.48), band(0.06, 0.13));
#endif
    color = vec4(_Tint.rgb, _Tint.a * _Color.a * cover);
}
#endif
