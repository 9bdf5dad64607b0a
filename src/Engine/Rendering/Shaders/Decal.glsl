// Projects a texture onto the opaque surfaces in the projector's box.
#shader Engine/Decal
#pass Forward cull front depth always write off blend alpha
#property _Color color 1 1 1 1
#property _MainTex texture white
#include DecalBox

#ifdef FRAGMENT
uniform vec4 _Color;
uniform sampler2D _MainTex;
out vec4 color;

void main() {
    Receiver at = receiver();
    vec4 paint = texture(_MainTex, at.uv) * _Color;
    color = vec4(withFog(paint.rgb * (sunLight(at.world, at.normal) + skyLight(at.normal)), at.world), paint.a * at.opacity);
}
#endif
