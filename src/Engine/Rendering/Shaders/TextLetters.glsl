// Reads letters from the atlas, and the sprites between them. The kind of a letter is 0 if the atlas has it in its final size,
// 1 if it has a distance field, and 1.125 or 1.25 for a field with two or four times the resolution.
// Sprites have kinds from 2 on, two for each texture: the odd one if reading it returns linear light, not sRGB.
// A weight above 0 makes letters bolder. Outlines are drawn in a separate pass before all letters, so that they don't cover any letters.
// An outline width of 1 reaches to the end of the distance field.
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
    // How much the distance field's values change per screen pixel. They rise from 0 to 1 over 12 texels, or over 24 or 48 in fields with
    // two or four times the resolution. Calculated from the coordinates, because dFdx of the values themselves would make thin strokes
    // uneven: the values fall again towards a stroke's other edge.
    vec2 across = dFdx(at), up = dFdy(at);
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
