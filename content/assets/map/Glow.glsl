// Draws one disc of influence into the influence texture, whose colour channels stand for different owners.
#shader Terrain/Glow
#pass Disc cull none depth always write off blend max
#instance mat4 _ObjectToInfluenceTex
#instance vec4 _Color
#property _BlurFactor float 0.25
#include Common

#ifdef VERTEX
out vec2 at;
out vec4 tint;

void main() {
    at = vertexUV.xy * 2.0 - 1.0;
    tint = _Color;
    gl_Position = _ObjectToInfluenceTex * vec4(vertexPosition, 1);
}
#else
uniform float _BlurFactor;
in vec2 at;
in vec4 tint;
out vec4 color;

void main() { color = tint * (1.0 - smoothstep(1.0 - _BlurFactor, 1.0, length(at))); }
#endif
