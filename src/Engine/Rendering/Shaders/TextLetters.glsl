// How letters are read from the atlas, in their true size (kind 0) or from a distance field (1), and the pictures between them (from 2 on:
// two numbers for each texture, the odd one where it gives light instead of colours).
// A weight above 0 makes letters thicker. An outline has a pass of its own before the letters, so that no letter lies under the next one's:
// its width is 1 where it goes as far as the field reaches.
#property _Sprites0 texture white
#property _Sprites1 texture white
#property _Sprites2 texture white
#property _Sprites3 texture white
#property _Weight float 0

#ifdef FRAGMENT
uniform sampler2D _Sprites0, _Sprites1, _Sprites2, _Sprites3;
uniform float _Weight;
#ifdef Outline
uniform vec4 _OutlineColor;
uniform float _OutlineWidth;
#endif

vec4 pictureTexel(vec2 at, float kind) {
    if (kind < 3.5) return texture(_Sprites0, at);
    if (kind < 5.5) return texture(_Sprites1, at);
    return kind < 7.5 ? texture(_Sprites2, at) : texture(_Sprites3, at);
}

float letterCover(sampler2D atlas, vec2 at, float kind) {
    float cover = texture(atlas, at / vec2(textureSize(atlas, 0))).r;
    if (kind < 0.5) return cover;
    float edge = 0.5 - _Weight * 0.5, soft = max(fwidth(cover) * 0.7, 1e-4);
#ifdef Outline
    edge -= _OutlineWidth * 0.5;
#endif
    edge = max(edge, 0.02); // the field reaches no farther: there all of a letter's rectangle would be filled
    return smoothstep(edge - soft, edge + soft, cover);
}
#endif
