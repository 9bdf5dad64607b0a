// The ground, which is sampled from a virtual texture. The pass "Plain", for slow machines, leaves out the normal map.
#shader Terrain/Ground
#pass Forward lod 300
#pass Plain below 300
#pass DepthOnly
#queue 1900
#include Lighting
#include Flat

#ifdef FRAGMENT
#include Pages
out vec4 color;

void main() {
#ifdef DepthOnly
    color = vec4(1);
#else
    vec2 uv = pageAt(world.xz);
    vec3 paint = textureLod(_VTColor, uv, 0.0).rgb, normal = vec3(0, 1, 0);
#ifdef Forward
    normal.xz = textureLod(_VTNormal, uv, 0.0).xy * 2.0 - 1.0;
    normal = normalize(normal);
#endif
    color = vec4(withFog(paint * (sunLight(world, normal) + skyLight(normal)), world), 1);
#endif
}
#endif
