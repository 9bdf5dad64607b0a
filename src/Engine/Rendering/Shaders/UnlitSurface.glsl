// A colour, a picture, and the vertices' colours, as they are.
// A shader that doesn't blend defines SOLID: where its picture has alpha, a texture that a camera draws into has no hole.
#property _Color color 1 1 1 1
#property _MainTex texture white
#include Common

uniform vec4 _MainTex_ST;

#ifdef VERTEX
out vec4 tint;
out vec2 uv;
flat out vec2 apart;            // from the usual level of a picture to the one to read, as a factor
flat out vec4 part;

void main() {
    tint = vec4(toLight(vertexColor.rgb), vertexColor.a);
    uv = vertexUV.xy;
    apart = exp2(vertexUV.z) * _MainTex_ST.xy;
    part = partOf(vertexPart);
    gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1));
}
#else
uniform vec4 _Color;
uniform sampler2D _MainTex;
in vec4 tint;
in vec2 uv;
flat in vec2 apart;
flat in vec4 part;
out vec4 color;

void main() {
    vec2 at = clamp(uv, part.xy, part.zw) * _MainTex_ST.xy + _MainTex_ST.zw;
    color = textureGrad(_MainTex, at, dFdx(uv) * apart, dFdy(uv) * apart) * tint * _Color;
#ifdef SOLID
    color.a = 1.0;
#endif
}
#endif
