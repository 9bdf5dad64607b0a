// Draws the background behind all objects: a vertical gradient between the colours _Bottom, _Horizon and _Top.
#shader Engine/Sky
#pass Sky cull none depth lessequal write off
#property _Top color 0.36 0.52 0.70 1
#property _Horizon color 0.86 0.72 0.60 1
#property _Bottom color 0.20 0.22 0.26 1
#include Common

#ifdef VERTEX
out vec3 direction;
void main() {
    vec2 corner = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0;
    vec4 near = _InverseViewProjection * vec4(corner, -1, 1), far = _InverseViewProjection * vec4(corner, 1, 1);
    direction = far.xyz / far.w - near.xyz / near.w;
    gl_Position = vec4(corner, 1, 1);
}
#else
uniform vec4 _Top, _Horizon, _Bottom;
in vec3 direction;
out vec4 color;
void main() {
    float height = normalize(direction).y;
    color = mix(_Horizon, height > 0.0 ? _Top : _Bottom, pow(abs(height), 0.55));
}
#endif
