// Shared code of the shaders for tin figures. Normals must be passed on as `flat`, because only the last vertex of each
// triangle has the triangle's normal.

// The matrices of all bones in all frames of the animations: one row per frame, three pixels per bone.
#property _AnimTex texture black
// Each pose is a blend of two frames. When the clip changes, the previous pose fades to the new one.
#instance vec4 _SampleFrames        // rows in _AnimTex. x and y: frames of the previous pose. z and w: of the new one
// x: weight of the second frame in the previous pose
// y: weight of the second frame in the new pose
// z: weight of the new pose; 1 if there is no transition
// w: fraction of the figure that has dissolved
#instance vec4 _SampleParams
#instance vec4 _Color               // added light; alpha is the opacity
#instance vec4 _ColorPalette        // colour of the unit's team
// Figures that are drawn without instance data are in the rest pose, and have a neutral colour instead of a team's.
#property _SampleParams vector 0 0 1 0
#property _Color vector 0 0 0 1
#property _ColorPalette vector 0.914 0.882 0.82 1
#include Lighting

#ifdef VERTEX
layout(location = 6) in uvec4 vertexBones; // x: the vertex's only bone. The vertex position is relative to it.
uniform sampler2D _AnimTex;

mat3x4 bone(float frame) {
    ivec2 at = ivec2(int(vertexBones.x) * 3, min(int(frame), textureSize(_AnimTex, 0).y - 1));
    vec4 x = texelFetch(_AnimTex, at, 0);
    vec4 y = texelFetch(_AnimTex, at + ivec2(1, 0), 0);
    vec4 z = texelFetch(_AnimTex, at + ivec2(2, 0), 0);
    return mat3x4(x, y, z);
}

mat3x4 bone(float frame, float blended, float share) {
    return share > 0 ? bone(frame) * (1 - share) + bone(blended) * share : bone(frame);
}

// Returns the matrix from the bone's space to world space.
mat4 posed() {
    mat3x4 rows = bone(_SampleFrames.z, _SampleFrames.w, _SampleParams.y);
    if (_SampleParams.z < 1) {
        mat3x4 last = bone(_SampleFrames.x, _SampleFrames.y, _SampleParams.x);
        rows = last * (1 - _SampleParams.z) + rows * _SampleParams.z;
    }
    return objectToWorld() * transpose(mat4(rows[0], rows[1], rows[2], vec4(0, 0, 0, 1)));
}
#endif
