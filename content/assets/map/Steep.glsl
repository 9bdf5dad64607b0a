// Vertex shader for land with cliffs.
#ifdef VERTEX
out vec3 world, normal;
out vec2 ground;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    // Cliffs get the colour of the land beside them. Their texture coordinates are the offset to that land.
    ground = world.xz + (normal.y < 0.9 ? vertexUV.xy : vec2(0));
#ifdef ShadowCaster
    // Moves shadow casters towards the sun. Otherwise, the offset at which surfaces sample the shadow map would leave a
    // gap between a wall and its shadow.
    world += _SunDirection.xyz * (2.0 * _ShadowFade.w);
#endif
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
in vec3 world, normal;
in vec2 ground;
#endif
