// Text in the world.
#property _MainTex texture white
#include Common
#include TextLetters

#ifdef VERTEX
out vec4 tint;
out vec2 uv;
flat out float kind;

void main() {
    tint = vec4(toLight(vertexColor.rgb), vertexColor.a);
    uv = vertexUV.xy;
    kind = vertexUV.z;
    gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1));
}
#else
uniform sampler2D _MainTex;
in vec4 tint;
in vec2 uv;
flat in float kind;
out vec4 color;

void main() {
    color = kind > 1.5 ? pictureTexel(uv, kind) * tint : vec4(tint.rgb, tint.a * letterCover(_MainTex, uv, kind));
#ifdef Outline
    color = vec4(_OutlineColor.rgb, color.a * _OutlineColor.a);
#endif
}
#endif
