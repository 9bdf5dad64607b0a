// Sunlight with soft shadows, ambient light and fog.
#include Common

#ifdef FRAGMENT
uniform sampler2DShadow _ShadowMap;
uniform sampler2D _SunCookie;

// For an orthographic camera, all points in a plane parallel to its image are equally far away.
float distanceFromView(vec3 world) {
    vec3 sight = world - _CameraPosition.xyz;
    return _CameraPosition.w == 1.0 ? dot(sight, _CameraForward.xyz) : length(sight);
}

float sunReaches(vec3 world, vec3 normal) {
#ifdef UNSHADOWED
    return 1.0;
#else
    if (_ShadowFade.w == 0.0) return 1.0;
    vec3 p = (_WorldToShadow * vec4(world + normal * _ShadowFade.w, 1)).xyz;
    if (clamp(p, 0.0, 1.0) != p) return 1.0;
    float r = _ShadowFade.z;
    float lit = 0.25 * (texture(_ShadowMap, p + vec3(-1.2, -0.4, 0) * r) + texture(_ShadowMap, p + vec3(0.4, -1.2, 0) * r)
        + texture(_ShadowMap, p + vec3(1.2, 0.4, 0) * r) + texture(_ShadowMap, p + vec3(-0.4, 1.2, 0) * r));
    float far = clamp((_ShadowFade.x - distanceFromView(world)) * _ShadowFade.y, 0.0, 1.0);
    return 1.0 - (1.0 - lit) * _SunDirection.w * far;
#endif
}

vec3 sunLight(vec3 world, vec3 normal) {
    float facing = max(dot(normal, _SunDirection.xyz), 0.0);
    if (facing == 0.0) return vec3(0);
    vec3 light = _SunColor.rgb * (facing * sunReaches(world, normal));
    return _Cookie.x == 0.0 ? light : light * texture(_SunCookie, world.xz * _Cookie.xy + _Cookie.zw).rgb;
}

vec3 skyLight(vec3 normal) { return mix(_GroundColor.rgb, _SkyColor.rgb, normal.y * 0.5 + 0.5); }

vec3 withFog(vec3 color, vec3 world) {
    float fog = clamp((distanceFromView(world) - _FogRange.x) * _FogRange.y, 0.0, 1.0);
    return mix(color, _FogColor.rgb, fog * _FogColor.a);
}
#endif
