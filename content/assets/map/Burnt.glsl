// Draws burnt land with a ragged edge on top of the ground. It is transparent where the mask marks the land as healed.
#shader Terrain/Burnt
#pass Forward blend alpha write off
#property _MaskTex01 texture black
#property _Clouds texture white
#property _MaskScaleOffset vector 0 0 1 1
#property _BlendFactor float 1
#queue 1950
#include Lighting
#include Flat

#ifdef FRAGMENT
uniform sampler2D _MaskTex01, _Clouds;
uniform vec4 _MaskScaleOffset;              // the mask's lower corner in world space, and its size
uniform float _BlendFactor;
out vec4 color;

void main() {
    vec2 at = (world.xz - _MaskScaleOffset.xy) / _MaskScaleOffset.zw, healed = texture(_MaskTex01, at).rg;
    float coarse = texture(_Clouds, world.xz * 0.03).r;
    float fine = texture(_Clouds, mat2(0.8, 0.6, -0.6, 0.8) * world.xz * 0.071).r;
    float land = 1.0 - smoothstep(0.42, 0.48, length(at - 0.5) + 0.12 * (coarse - 0.5) + 0.03 * (fine - 0.5));
    float left = land * smoothstep(0.35, 0.65, 1.0 - mix(healed.g, healed.r, _BlendFactor) + 0.25 * (fine - 0.5));
    vec3 paint = mix(vec3(0.035, 0.028, 0.026), vec3(0.13, 0.10, 0.085), fine * fine), normal = vec3(0, 1, 0);
    vec3 ember = vec3(1.0, 0.23, 0.04) * smoothstep(0.25, 0.5, left) * (1.0 - smoothstep(0.5, 0.75, left)) * land * 0.5;
    color = vec4(withFog(paint * (sunLight(world, normal) + skyLight(normal)) + ember, world), left);
}
#endif
