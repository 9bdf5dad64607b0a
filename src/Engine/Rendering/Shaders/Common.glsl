// What all shaders know: the view, where a vertex stands, and how colours become light.
layout(std140) uniform View {
    mat4 _ViewProjection;
    mat4 _InverseViewProjection;
    mat4 _WorldToCamera;
    mat4 _WorldToShadow;        // to the shadow map's coordinates and depth
    vec4 _CameraPosition;       // w is 1 for an orthographic camera
    vec4 _CameraForward;        // w is the far distance
    vec4 _ScreenSize;           // pixels, and one over them
    vec4 _Time;                 // seconds since the start, from 0 again after 60,000; an eighth, the double and the triple of them
    vec4 _SunDirection;         // towards the sun; w is how dark its shadows are
    vec4 _SunColor;
    vec4 _SkyColor;             // light from above
    vec4 _GroundColor;          // light from below
    vec4 _FogColor;
    vec4 _FogRange;             // distance where it begins, one over its depth
    vec4 _ShadowFade;           // distance where shadows end, one over the way they take to fade;
                                // how far a sample is from the next; how far a surface keeps from itself, 0 without shadows
    vec4 _Cookie;               // repeats a world unit in x and z, and the offset
};

vec3 toLight(vec3 screen) { return mix(screen / 12.92, pow((screen + 0.055) / 1.055, vec3(2.4)), greaterThan(screen, vec3(0.04045))); }
vec3 toScreen(vec3 light) { return mix(light * 12.92, 1.055 * pow(light, vec3(1 / 2.4)) - 0.055, greaterThan(light, vec3(0.0031308))); }

// From the usual level of an interface's picture to the one to read: the nearest is too small half of the time, and blurs it.
// With a whole half, those at half their size would lie between two levels, and flicker from pixel to pixel.
const float SHARP = -0.45;

// Left, bottom, right and top of what may be read of a picture: beyond, others on it would shine through. None given is everything.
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
uniform samplerBuffer _Bones;   // of all meshes, three rows of a matrix each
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

// Dividing by the squared scale keeps normals upright on stretched objects.
// What faces nowhere, as a rope or a wheel's picture, is lit as the ground is, however far it has rolled.
vec3 normalToWorld(mat4 place, vec3 normal) {
    if (normal == vec3(0)) return vec3(0, 1, 0);
    mat3 m = mat3(place);
    return m * (normal / max(vec3(dot(m[0], m[0]), dot(m[1], m[1]), dot(m[2], m[2])), vec3(1e-12)));
}
#endif
