// Tints the land in its owners' colours, mainly near the edges of their areas. Dark things stay dark, because the
// colours are multiplied.
#shader Terrain/Realm
#pass Wash cull none depth always write off blend multiply
#property _InfluenceTex texture black
#property _CrossFade float 1
#include Screen

#ifdef FRAGMENT
uniform sampler2D _InfluenceTex;
uniform mat4 _CameraInverseMVP;
uniform vec4 _InfluenceTexParams;      // corner and size of the ground that the camera sees
uniform float _CrossFade;
in vec2 uv;
out vec4 color;

const float MEADOW = 2.5;     // height of most of the land

void main() {
    vec4 from = _CameraInverseMVP * vec4(uv * 2.0 - 1.0, -1, 1), to = _CameraInverseMVP * vec4(uv * 2.0 - 1.0, 1, 1);
    vec3 near = from.xyz / from.w, way = to.xyz / to.w - near;
    vec2 ground = near.xz - way.xz * ((near.y - MEADOW) / min(way.y, -1e-4));
    vec3 share = texture(_InfluenceTex, (ground - _InfluenceTexParams.xy) / _InfluenceTexParams.zw).rgb;
    float most = max(share.r, max(share.g, share.b)), plain = min(share.r, min(share.g, share.b));
    vec3 light = plain * vec3(1.3);
    light += (share.r - plain) * vec3(2.5, 0.6, 0.45);
    light += (share.g - plain) * vec3(0.4, 1.15, 1.3);
    light += (share.b - plain) * vec3(0.6, 0.8, 1.8);
    float rim = smoothstep(0.0, 0.3, most) * (1.0 - smoothstep(0.3, 0.8, most));
    color = vec4(mix(vec3(1), light / max(most, 1e-3), _CrossFade * smoothstep(0.0, 0.3, most) * (0.1 + 0.8 * rim)), 1);
}
#endif
