// Vertex shader for land with cliffs. Cliffs have the same colour as the land beside them. Their texture coordinates
// contain the offset from each vertex to the map position where this colour is looked up.
#ifdef VERTEX
out vec3 world, normal;
out vec2 ground;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    ground = world.xz + (normal.y < 0.9 ? vertexUV.xy : vec2(0));
#ifdef ShadowCaster
    // Moves shadow casters towards the sun. Otherwise there would be a gap between a wall and its shadow on the ground,
    // because surfaces sample the shadow map at a small offset along their normal.
    world += _SunDirection.xyz * (2.0 * _ShadowFade.w);
#endif
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
in vec3 world, normal;
in vec2 ground;
#endif
