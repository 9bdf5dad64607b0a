// How letters are read from the atlas, in their true size (kind 0) or from a distance field (1), and the pictures between them (2).
// A weight above 0 makes letters thicker. An outline has a pass of its own before the letters, so that no letter lies under the next one's:
// its width is 1 where it goes as far as the field reaches.
#property _Sprites texture white
#property _Weight float 0

#ifdef FRAGMENT
uniform sampler2D _Sprites;
uniform float _Weight;
#ifdef Outline
uniform vec4 _OutlineColor;
uniform float _OutlineWidth;
#endif

float letterCover(sampler2D atlas, vec2 at, float kind) {
    float cover = texture(atlas, at / vec2(textureSize(atlas, 0))).r;
    if (kind < 0.5) return cover;
    float edge = 0.5 - _Weight * 0.5, soft = max(fwidth(cover) * 0.7, 1e-4);
#ifdef Outline
    edge -= _OutlineWidth * 0.5;
#endif
    return smoothstep(edge - soft, edge + soft, cover);
}
#endif
