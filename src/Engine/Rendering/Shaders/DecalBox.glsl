// Draws the box of a decal projector and finds the surface behind each of its pixels. The texture is projected along the box's z axis.
#include Lighting

#ifdef VERTEX
void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
#else
uniform sampler2D _SceneDepth;
uniform mat4 _WorldToDecal;
uniform vec4 _DecalUV;          // scale and offset
uniform vec4 _DecalFade;        // x: opacity; y: cosine of the angle where fading starts; z: 1 / (y - cosine where it ends)

struct Receiver { vec3 world, normal; vec2 uv; float opacity; };

vec3 worldAt(vec2 screen) {
    vec4 p = _InverseViewProjection * vec4(vec3(screen, texture(_SceneDepth, screen).r) * 2.0 - 1.0, 1);
    return p.xyz / p.w;
}

Receiver receiver() {
    vec2 screen = gl_FragCoord.xy * _ScreenSize.zw;
    Receiver at;
    at.world = worldAt(screen);
    vec3 inside = (_WorldToDecal * vec4(at.world, 1)).xyz;
    vec3 across = dFdx(at.world), up = dFdy(at.world);
    if (max(max(abs(inside.x), abs(inside.y)), abs(inside.z)) > 0.5) discard;
    at.normal = normalize(cross(up, across));
    vec3 sight = _CameraPosition.w == 1.0 ? _CameraForward.xyz : at.world - _CameraPosition.xyz;
    if (dot(at.normal, sight) > 0.0) at.normal = -at.normal;
    vec3 axis = normalize(vec3(_WorldToDecal[0].z, _WorldToDecal[1].z, _WorldToDecal[2].z));
    at.uv = (inside.xy + 0.5) * _DecalUV.xy + _DecalUV.zw;
    at.opacity = _DecalFade.x * clamp((-dot(at.normal, axis) - _DecalFade.y) * _DecalFade.z + 1.0, 0.0, 1.0);
    return at;
}
#endif
