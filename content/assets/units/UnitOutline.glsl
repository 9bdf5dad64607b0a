// The outline of a figure: the back faces of a slightly larger copy.
#shader Norq/UnitOutline
#queue 2550
#pass Forward cull front blend alpha
#property _Width float 0.0045
#property _Most float 0.27
#property _Line color 1 0.93 0.62 1
#include Figure

#ifdef VERTEX
// _Width is the outline's width on the screen; a value of 1 would be half the screen's height. _Most limits the width
// for distant figures.
uniform float _Width, _Most;
flat out float left;

void main() {
    mat4 place = posed();
    gl_Position = _ViewProjection * (place * vec4(vertexPosition, 1));
    vec2 outward = (_ViewProjection * vec4(mat3(place) * vertexTangent.xyz, 0)).xy * _ScreenSize.xy;
    outward /= max(length(outward), 1e-6);
    gl_Position.xy += outward * min(_Width * gl_Position.w, _Most) * _ScreenSize.y / _ScreenSize.xy;
    // When the figure dissolves, the outline fades earlier, because it would be visible through the holes.
    left = _Color.a * (1 - 6 * _SampleParams.w);
    // Moves an invisible outline out of view, because it would still write depth and so hide objects behind it.
    if (left <= 0) gl_Position = vec4(0, 0, 2, 1);
}
#else
uniform vec4 _Line;
flat in float left;
out vec4 color;

void main() { color = vec4(_Line.rgb, _Line.a * left); }
#endif
