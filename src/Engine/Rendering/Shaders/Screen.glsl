// One triangle over the whole target; uv goes from 0 to 1 from the lower left corner.
#include Common

#ifdef VERTEX
out vec2 uv;
void main() {
    uv = vec2(gl_VertexID & 2, (gl_VertexID << 1) & 2);
    gl_Position = vec4(uv * 2.0 - 1.0, 0, 1);
}
#endif
