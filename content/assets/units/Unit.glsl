// Tin figures, posed by a texture: a row a frame, three pixels a bone. Each corner stands where its bone sees it; the last one of a triangle says which way
// its side looks.
#shader Norq/Unit
#queue 2550
#pass Forward
#pass ShadowCaster bias 2
#property _AnimTex texture black
#property _Shine float 0.25
#instance vec4 _SampleFrames        // last, last blended in, present, present blended in
#instance vec4 _SampleParams        // shares of the two that are blended in, then of the present pose, then how far it is dissolved
#instance vec4 _Color               // light added to it; alpha is how much of it is left
#instance vec4 _ColorPalette        // its side
#include Lighting

#ifdef VERTEX
layout(location = 6) in uvec4 vertexBones;
uniform sampler2D _AnimTex;
out vec3 world;
flat out vec3 normal, paint;

mat4 pose(float frame) {
    ivec2 at = ivec2(int(vertexBones.x) * 3, int(frame));
    return transpose(mat4(texelFetch(_AnimTex, at, 0), texelFetch(_AnimTex, at + ivec2(1, 0), 0), texelFetch(_AnimTex, at + ivec2(2, 0), 0), vec4(0, 0, 0, 1)));
}

void main() {
    mat4 place = objectToWorld() * pose(_SampleFrames.z);
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    paint = toLight(mix(_ColorPalette.rgb, vertexColor.rgb, vertexColor.a)); // alpha 0 is cloth
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
uniform float _Shine;
in vec3 world;
flat in vec3 normal, paint;
out vec4 color;

void main() {
#ifdef ShadowCaster
    color = vec4(1);
#else
    vec3 n = normalize(normal), sun = sunLight(world, n);
    vec3 light = paint * (sun + skyLight(n));
    light += sun * _Shine * pow(max(dot(n, normalize(_SunDirection.xyz + normalize(_CameraPosition.xyz - world))), 0.0), 30.0);
    color = vec4(withFog(light, world), 1);
#endif
}
#endif
