// The ground of a map.
#shader Terrain/Ground
#pass Forward
#pass DepthOnly
#queue 1900
#include Lighting

#ifdef VERTEX
out vec3 world;

void main() {
    world = (objectToWorld() * vec4(vertexPosition, 1)).xyz;
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
#include Paint
in vec3 world;
out vec4 color;

void main() {
#ifdef DepthOnly
    color = vec4(1);
#else
    color = vec4(withFog(paintAt(world.xz) * (sunLight(world, vec3(0, 1, 0)) + skyLight(vec3(0, 1, 0))), world), 1);
#endif
}
#endif
