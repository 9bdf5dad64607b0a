// Text on a canvas.
#include CanvasSurface
#include TextLetters

#ifdef FRAGMENT
void main() {
    if (kind > 1.5) {
        vec4 texel = pictureTexel(uv, kind);
        if ((int(kind) & 1) == 1) texel.rgb = toScreen(texel.rgb);
        color = canvasColor(texel);
    }
    else {
        float cover = letterCover(_MainTex, uv, kind);
#ifndef Outline
        // Corrects the smooth edges of letters for blending in linear light. Otherwise, dark letters would look too thin, and bright
        // letters too bold.
        if (_Light.y > 0.5) cover += cover * (1.0 - cover) * (1.0 - 1.75 * dot(tint.rgb, vec3(0.299, 0.587, 0.114)));
#endif
        color = canvasColor(vec4(1, 1, 1, cover));
    }
#ifdef Outline
    color = vec4(_Light.y > 0.5 ? _OutlineColor.rgb : toScreen(_OutlineColor.rgb), color.a * _OutlineColor.a);
#endif
}
#endif
