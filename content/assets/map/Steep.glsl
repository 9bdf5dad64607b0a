// For land that may be steep. Vertical edges are painted like the ground beside them, and their texture coordinates are
// the offset to it.
#ifdef VERTEX
out vec3 world, normal;
out vec2 ground;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    ground = world.xz + (normal.y < 0.9 ? vertexUV.xy : vec2(0));
#ifdef ShadowCaster
    // Moves walls towards the sun. Otherwise there would be a gap between a wall and its shadow on the ground, because
    // shadows are looked up at a distance from the surface.
    world += _SunDirection.xyz * (2.0 * _ShadowFade.w);
#endif
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
in vec3 world, normal;
in vec2 ground;
#endif
