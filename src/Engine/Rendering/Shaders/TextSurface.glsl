// A text on a canvas.
#include CanvasSurface
#include TextLetters

#ifdef FRAGMENT
void main() {
    if (kind > 1.5) {
        vec4 texel = pictureTexel(uv, kind);
        if ((int(kind) & 1) == 1) texel.rgb = toScreen(texel.rgb);
        color = canvasColor(texel);
    }
    else color = canvasColor(vec4(1, 1, 1, letterCover(_MainTex, uv, kind)));
#ifdef Outline
    color = vec4(_Light.y > 0.5 ? _OutlineColor.rgb : toScreen(_OutlineColor.rgb), color.a * _OutlineColor.a);
#endif
}
#endif
