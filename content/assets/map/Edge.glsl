// The sheer edges of the land, painted like the ground beside them.
#shader Terrain/Cliff
#pass Forward
#pass ShadowCaster cull none bias 2
#pass DepthOnly
#instance vec4 _MainTex_ST
#instance float _CrossFade
#queue 1900
#include Lighting

#ifdef VERTEX
out vec3 world, normal;
out vec2 ground;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    ground = world.xz + vertexUV.xy;
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
#include Pages
in vec3 world, normal;
in vec2 ground;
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
