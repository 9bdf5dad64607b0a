// Common part of unlit shaders: a colour, a texture and vertex colours. Shaders for opaque objects define SOLID.
#property _Color color 1 1 1 1
#property _MainTex texture white
#include Common

#ifdef VERTEX
uniform vec4 _MainTex_ST;
out vec4 tint;
out vec2 uv;
flat out float apart;           // mip bias, as a factor
flat out vec4 part;

void main() {
    tint = vec4(toLight(vertexColor.rgb), vertexColor.a);
    uv = vertexUV.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    apart = exp2(vertexUV.z);
    vec4 ends = partOf(vertexPart) * _MainTex_ST.xyxy + _MainTex_ST.zwzw;
    part = vec4(min(ends.xy, ends.zw), max(ends.xy, ends.zw));
    gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1));
}
#else
uniform vec4 _Color;
uniform sampler2D _MainTex;
in vec4 tint;
in vec2 uv;
flat in float apart;
flat in vec4 part;
out vec4 color;

void main() {
    color = textureGrad(_MainTex, clamp(uv, part.xy, part.zw), dFdx(uv) * apart, dFdy(uv) * apart) * tint * _Color;
#ifdef SOLID
    color.a = 1.0;              // otherwise, transparent parts of the texture would make holes in a render texture
#endif
}
#endif
