// The vertical edges and the ramps of the land, painted like the ground around them.
#shader Terrain/Cliff
#pass Forward
#pass ShadowCaster cull front
#pass DepthOnly
#instance vec4 _MainTex_ST
#instance float _CrossFade
#queue 1900
#include Lighting
#include Steep

#ifdef FRAGMENT
#include Pages
out vec4 color;

void main() {
#if defined(ShadowCaster) || defined(DepthOnly)
    color = vec4(1);
#else
    vec3 n = normalize(normal), paint = textureLod(_VTColor, pageAt(ground), 0.0).rgb;
    color = vec4(withFog(paint * (sunLight(world, n) + skyLight(n)), world), 1);
#endif
}
#endif
