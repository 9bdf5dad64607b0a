// Draws fog over land that isn't revealed. Without a depth texture, the ground is assumed to be flat.
#shader Terrain/Fog
#pass Fog cull none depth always write off blend alpha
#property _FogTex0 texture black
#property _FogTex1 texture black
#property _AccumulateTex texture black
#property _Clouds texture white
#property _Color color 0.70 0.74 0.76 1
#property _Lake vector 128 128 142 0
#keyword _WARMASK_ACCUMULATE _WARMASK_CROSSFADE _WARMASK_STILL _DEPTH_ON
#include Common

uniform mat4 _InverseMVP;

#ifdef VERTEX
out vec2 uv;
out vec3 near, way; // point on the near plane, and the vector from there to the far plane

void main() {
    uv = vec2(gl_VertexID & 2, (gl_VertexID << 1) & 2);
    gl_Position = vec4(uv * 2.0 - 1.0, 0, 1);
    vec4 from = _InverseMVP * vec4(uv * 2.0 - 1.0, -1, 1), to = _InverseMVP * vec4(uv * 2.0 - 1.0, 1, 1);
    near = from.xyz / from.w;
    way = to.xyz / to.w - near;
}
#else
uniform sampler2D _FogTex0, _FogTex1, _AccumulateTex, _Clouds, _SceneDepth;
uniform vec4 _Params, _HightlightRect, _WarMaskLod, _Color;
uniform vec4 _Lake; // centre and radius of the area in which there is fog
in vec2 uv;
in vec3 near, way;
out vec4 color;

float clouds(vec2 ground, float scale) { return textureLod(_Clouds, ground * (0.02 * scale) + _Time.x * 0.004, 0.0).r; }

void main() {
    // Where the line of sight meets the ground at height 0. Above the horizon, it is a point far away.
    vec2 ground = near.xz - way.xz * (near.y / min(way.y, -1e-4));
#ifdef _DEPTH_ON
    float depth = texture(_SceneDepth, uv).r;
    vec4 at = _InverseMVP * vec4(vec3(uv, depth) * 2.0 - 1.0, 1);
    if (depth < 1.0) ground = at.xz / at.w;                                     // a depth of 1 means no surface
#endif
    float thick = clouds(ground, _WarMaskLod.y);
#ifdef _WARMASK_CROSSFADE
    thick = mix(clouds(ground, _WarMaskLod.x), thick, _WarMaskLod.z);
#endif
    vec2 place = (ground + vec2(7, -5) * (thick - 0.5)) * _Params.z;            // frays the fog's edges
    float seen = textureLod(_FogTex1, place, 0.0).r;
#ifndef _WARMASK_STILL
    seen = mix(textureLod(_FogTex0, place, 0.0).r, seen, _Params.w);
#endif
    float veil = (1.0 - seen) * (0.72 + 0.25 * thick);
#ifdef _WARMASK_ACCUMULATE
    veil *= 1.0 - 0.5 * texture(_AccumulateTex, place).r;                       // thinner where land was revealed before
#endif
    vec2 from = ground - _Lake.xy, reach = 0.5 * _HightlightRect.zw;
    vec2 inside = step(abs(ground - _HightlightRect.xy - reach), reach);
    veil *= clamp((_Lake.z * _Lake.z - dot(from, from)) * 0.001, 0.0, 1.0);
    color = vec4(_Color.rgb * (0.35 + 0.4 * thick + 0.3 * inside.x * inside.y), veil);
}
#endif
