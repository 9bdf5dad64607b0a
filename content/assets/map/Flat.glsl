// Vertex shader of the ground and of surfaces that lie on it. Fragments get only their position in world space.
#ifdef VERTEX
out vec3 world;

void main() {
    world = (objectToWorld() * vec4(vertexPosition, 1)).xyz;
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
in vec3 world;
#endif
