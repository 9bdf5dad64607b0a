// Reads the letters of a text from the glyph atlas, and its sprites from up to four other textures. Each letter or sprite has a kind:
//   0                 a letter that the atlas contains in its final size
//   1, 1.125, 1.25    a letter with a distance field of normal, double or four times the resolution
//   2, 4, 6, 8        a sprite from _Sprites0, 1, 2 or 3, if this texture returns sRGB colours
//   3, 5, 7, 9        the same, if the texture returns linear light
#property _Sprites0 texture white
#property _Sprites1 texture white
#property _Sprites2 texture white
#property _Sprites3 texture white
#property _Weight float 0

#ifdef FRAGMENT
uniform sampler2D _Sprites0, _Sprites1, _Sprites2, _Sprites3;
uniform float _Weight;          // above 0, letters are bolder
// The pass for outlines is drawn before the pass for letters, so that outlines don't cover neighbouring letters.
#ifdef Outline
uniform vec4 _OutlineColor;
uniform float _OutlineWidth;    // 1 reaches to the end of the distance field
#endif

vec4 pictureTexel(vec2 at, float kind) {
    if (kind < 3.5) return texture(_Sprites0, at, SHARP);
    if (kind < 5.5) return texture(_Sprites1, at, SHARP);
    return kind < 7.5 ? texture(_Sprites2, at, SHARP) : texture(_Sprites3, at, SHARP);
}

float letterCover(sampler2D atlas, vec2 at, float kind) {
    float cover = texture(atlas, at / vec2(textureSize(atlas, 0))).r;
    if (kind < 0.5) return cover;
    // Estimates how much the distance field changes from one screen pixel to the next. dFdx(cover) would make thin strokes uneven.
    vec2 across = dFdx(at), up = dFdy(at);
    // The distance field rises from 0 to 1 over 12 texels, or over 24 or 48 if its resolution is doubled or quadrupled.
    float rise = sqrt(dot(across, across) + dot(up, up)) / (12.0 * exp2((kind - 1.0) * 8.0));
    float edge = 0.5 - _Weight * 0.5, soft = max(rise * 0.5, 1e-4);
#ifdef Outline
    edge -= _OutlineWidth * 0.5;
#endif
    // Limits outlines to the range of the distance field. Wider outlines would fill the letters' whole rectangles.
    edge = max(edge, 0.02);
    return smoothstep(max(edge - soft, 0.0), edge + soft, cover);
}
#endif
