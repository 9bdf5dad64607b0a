// For land that may be steep: sheer edges are painted like the ground beside them, and their texture coordinates say
// how far away that lies.
#ifdef VERTEX
out vec3 world, normal;
out vec2 ground;

void main() {
    mat4 place = objectToWorld();
    world = (place * vec4(vertexPosition, 1)).xyz;
    normal = normalToWorld(place, vertexNormal);
    ground = world.xz + (normal.y < 0.9 ? vertexUV.xy : vec2(0));
#ifdef ShadowCaster
    // A wall meets the ground before it, which keeps from its shadow.
    world += _SunDirection.xyz * (2.0 * _ShadowFade.w);
#endif
    gl_Position = _ViewProjection * vec4(world, 1);
}
#else
in vec3 world, normal;
in vec2 ground;
#endif
