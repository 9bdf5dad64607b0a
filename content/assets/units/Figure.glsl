// What all shaders of tin figures share. Figures are posed by a texture: a row a frame, three pixels a bone. Each
// corner stands where its bone sees it; the last one of a triangle says which way its side looks, and each one's
// tangent leads out of its body.
#property _AnimTex texture black
#instance vec4 _SampleFrames        // last, last blended in, present, present blended in
#instance vec4 _SampleParams        // shares of those two, and of the present pose; how far it is dissolved
#instance vec4 _Color               // light added to it; alpha is how much of it is left
#instance vec4 _ColorPalette        // its side
// One that is drawn alone stands at rest, and is nobody's.
#property _SampleParams vector 0 0 1 0
#property _Color vector 0 0 0 1
#property _ColorPalette vector 0.914 0.882 0.82 1
#include Lighting

#ifdef VERTEX
layout(location = 6) in uvec4 vertexBones;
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

// From the bone into the world.
mat4 posed() {
    mat3x4 rows = bone(_SampleFrames.z, _SampleFrames.w, _SampleParams.y);
    if (_SampleParams.z < 1) {
        mat3x4 last = bone(_SampleFrames.x, _SampleFrames.y, _SampleParams.x);
        rows = last * (1 - _SampleParams.z) + rows * _SampleParams.z;
    }
    return objectToWorld() * transpose(mat4(rows[0], rows[1], rows[2], vec4(0, 0, 0, 1)));
}
#endif
