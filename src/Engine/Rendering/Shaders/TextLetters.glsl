// How letters are read from the atlas, in their true size (kind 0), from a distance field (1) or one that is two or four times as fine
// (1.125, 1.25), and the pictures between them (from 2 on: two numbers for each texture, the odd one where it gives light instead of
// colours).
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
    if (kind < 3.5) return texture(_Sprites0, at, SHARP);
    if (kind < 5.5) return texture(_Sprites1, at, SHARP);
    return kind < 7.5 ? texture(_Sprites2, at, SHARP) : texture(_Sprites3, at, SHARP);
}

float letterCover(sampler2D atlas, vec2 at, float kind) {
    float cover = texture(atlas, at / vec2(textureSize(atlas, 0))).r;
    if (kind < 0.5) return cover;
    // A pixel's share of the field, which rises over 12 texels, or more where it is finer. By the change from pixel to pixel thin strokes,
    // with an edge on either side, would be uneven.
    vec2 across = dFdx(at), up = dFdy(at);
    float share = sqrt(dot(across, across) + dot(up, up)) / (12.0 * exp2((kind - 1.0) * 8.0));
    float edge = 0.5 - _Weight * 0.5, soft = max(share * 0.5, 1e-4);
#ifdef Outline
    edge -= _OutlineWidth * 0.5;
#endif
    // Where the field ends there is nothing, however far the edge is moved out: otherwise letters would stand in boxes.
    edge = max(edge, 0.02);
    return smoothstep(max(edge - soft, 0.0), edge + soft, cover);
}
#endif
