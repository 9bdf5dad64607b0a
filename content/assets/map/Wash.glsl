// Tints the area inside borders in its owner's colour, like coloured light: bright ground takes the colour, dark trees
// stay dark.
#shader Terrain/Wash
#queue 2980
#tag RenderType Transparent
#pass Forward blend multiply write off cull none stencil notequal reference 128 pass replace
#property _Color color 1 1 1 1
#property _Light vector 1 1 1 0
#include Common

#ifdef VERTEX
void main() {
    gl_Position = _ViewProjection * objectToWorld() * vec4(vertexPosition, 1);
    // Drawn at the near plane, so that hills don't hide the area. The stencil prevents overlapping triangles from
    // tinting a pixel twice.
    gl_Position.z = -gl_Position.w;
}
#else
uniform vec4 _Color, _Light;
out vec4 color;

void main() { color = vec4(mix(vec3(1), _Light.rgb, _Color.a), 1); }
#endif
