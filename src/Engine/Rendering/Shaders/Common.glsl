// Shared by all shaders: the view, the transform of vertices, and the conversion between sRGB colours and linear light.
layout(std140) uniform View {
    mat4 _ViewProjection;
    mat4 _InverseViewProjection;
    mat4 _WorldToCamera;
    mat4 _WorldToShadow;        // from world space to the shadow map's coordinates and depth
    vec4 _CameraPosition;       // w is 1 for an orthographic camera
    vec4 _CameraForward;        // w is the distance of the far plane
    vec4 _ScreenSize;           // width and height of the drawn image in pixels, and one over each
    vec4 _Time;                 // x: seconds of game time, restarting at 0 after 60,000; y: x / 8; z: x * 2; w: x * 3
    vec4 _SunDirection;         // towards the sun; w is how dark its shadows are, from 0 to 1
    vec4 _SunColor;
    vec4 _SkyColor;             // ambient light from above
    vec4 _GroundColor;          // ambient light from below
    vec4 _FogColor;
    vec4 _FogRange;             // x: distance where fog starts; y: 1 / distance from there to its maximum
    // _ShadowFade.xyz: distance where shadows end; 1 / length of the fade-out before that distance; 1 / size of the shadow map.
    // _ShadowFade.w: offset along the normal that keeps surfaces from shadowing themselves, or 0 if there are no shadows.
    vec4 _ShadowFade;
    vec4 _Cookie;               // xy: repetitions per world unit in x and z; zw: offset
};

vec3 toLight(vec3 screen) { return mix(screen / 12.92, pow((screen + 0.055) / 1.055, vec3(2.4)), greaterThan(screen, vec3(0.04045))); }
vec3 toScreen(vec3 light) { return mix(light * 12.92, 1.055 * pow(light, vec3(1 / 2.4)) - 0.055, greaterThan(light, vec3(0.0031308))); }

// Mip bias that makes sprites, and images in the interface, sharper.
// With exactly -0.5, images at half their size would be halfway between two mip levels, and pixels could use either.
const float SHARP = -0.45;

// Returns the area of the texture that a sprite may show: left, bottom, right and top. If no area is given, there is no limit.
vec4 partOf(vec4 given) { return given.z > 0.0 ? given : vec4(-1e9, -1e9, 1e9, 1e9); }

#ifdef VERTEX
layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec3 vertexNormal;
layout(location = 2) in vec4 vertexTangent;
layout(location = 3) in vec4 vertexColor;
layout(location = 4) in vec4 vertexUV;
layout(location = 5) in vec4 vertexUV1;

#ifdef INSTANCED
layout(location = 8) in vec4 objectRow0;
layout(location = 9) in vec4 objectRow1;
layout(location = 10) in vec4 objectRow2;
const vec4 vertexPart = vec4(0);
#else
layout(location = 9) in vec4 vertexPart;
uniform mat4 _ObjectToWorld;
#endif

#ifdef SKINNED
layout(location = 6) in uvec4 vertexBones;
layout(location = 7) in vec4 vertexWeights;
uniform samplerBuffer _Bones;   // bone matrices of all skinned meshes, three rows each
uniform int _FirstBone;
#endif

mat4 objectToWorld() {
#ifdef INSTANCED
    return transpose(mat4(objectRow0, objectRow1, objectRow2, vec4(0, 0, 0, 1)));
#elif defined(SKINNED)
    vec4 row0 = vec4(0), row1 = vec4(0), row2 = vec4(0);
    for (int i = 0; i < 4; i++) {
        int bone = _FirstBone + int(vertexBones[i]) * 3;
        row0 += texelFetch(_Bones, bone) * vertexWeights[i];
        row1 += texelFetch(_Bones, bone + 1) * vertexWeights[i];
        row2 += texelFetch(_Bones, bone + 2) * vertexWeights[i];
    }
    return transpose(mat4(row0, row1, row2, vec4(0, 0, 0, 1)));
#else
    return _ObjectToWorld;
#endif
}

// Dividing by the squared scale keeps normals perpendicular to their surface if the object is stretched.
// Vertices without a normal are lit like horizontal ground, however the object is rotated.
vec3 normalToWorld(mat4 toWorld, vec3 normal) {
    if (normal == vec3(0)) return vec3(0, 1, 0);
    mat3 m = mat3(toWorld);
    return m * (normal / max(vec3(dot(m[0], m[0]), dot(m[1], m[1]), dot(m[2], m[2])), vec3(1e-12)));
}
#endif
