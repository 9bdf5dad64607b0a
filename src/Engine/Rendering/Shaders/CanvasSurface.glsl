// Common part of shaders for graphics on a canvas: masks, colours and effects, calculated in sRGB.
// Shaders pass the colour of a texel to canvasColor. To read it from _MainTex, they call canvasTexel.
// Shaders that move vertices define CANVAS_MOVES before they include this file, and implement canvasMoved.
#property _MainTex texture white
#include Common

#ifdef VERTEX
layout(location = 8) in vec4 vertexEffect;
uniform vec4 _CanvasSize;       // size of the canvas; 0 for a mesh in the scene
out vec4 tint;
out vec2 wholeUV;
out vec2 canvasPoint;
flat out vec4 effect;
flat out vec4 canvasPart;
flat out float kind;            // in images the mip bias; in texts the texture and format of a letter or sprite, see TextLetters.glsl

#ifdef CANVAS_MOVES
vec3 canvasMoved(vec3 position, vec2 at);
#else
vec3 canvasMoved(vec3 position, vec2 at) { return position; }
#endif

void main() {
    vec3 position = canvasMoved(vertexPosition, vertexUV.xy);
    tint = vertexColor;
    wholeUV = vertexUV.xy;
    canvasPoint = position.xy;
    effect = vertexEffect;
    canvasPart = partOf(vertexPart);
    kind = vertexUV.z;
    // Rounds positions to whole pixels, if the vertex requires it. Uses canvas coordinates, because world positions are less precise.
    if (vertexUV.w > 0.5 && _CanvasSize.x > 0.0) {
        // Adding 0.48 instead of 0.5 always rounds halves down. With 0.5, rounding errors could make a shape a pixel wider or narrower.
        vec2 pixel = floor((position.xy / _CanvasSize.xy + 0.5) * _ScreenSize.xy + 0.48);
        position.xy = (pixel / _ScreenSize.xy - 0.5) * _CanvasSize.xy;
    }
    gl_Position = _ViewProjection * (objectToWorld() * vec4(position, 1));
}
#else
uniform sampler2D _MainTex;
uniform vec4 _ClipArea;
uniform vec4 _ClipSoftness;
// Each is 1 or 0. x: reading the texture returns linear light, not sRGB colours. y: the target takes linear light.
// z: a camera drew the texture on a transparent background.
uniform vec4 _Light;
uniform float _MaskLeastAlpha;
in vec4 tint;
in vec2 wholeUV;
in vec2 canvasPoint;
flat in vec4 effect;
flat in vec4 canvasPart;
flat in float kind;
out vec4 color;

vec2 uv = clamp(wholeUV, canvasPart.xy, canvasPart.zw);

bool hasBlocks() { return int(effect.x * 255.0 + 0.5) == 4; }

vec2 canvasUV() {
    if (!hasBlocks()) return uv;
    vec2 blocks = vec2(textureSize(_MainTex, 0)) / max(1.0, effect.y * 32.0);
    return clamp((floor(uv * blocks) + 0.5) / blocks, canvasPart.xy, canvasPart.zw);
}

vec4 canvasTexel(vec2 at) {
    // Chooses the mip level by texture coordinates that are neither clamped nor rounded to blocks. With "at", which may be clamped or
    // rounded, the mip level would sometimes be wrong.
    vec2 freeUV = hasBlocks() ? wholeUV : at - uv + wholeUV;
    float apart = exp2(kind + SHARP);
    vec4 texel = textureGrad(_MainTex, at, dFdx(freeUV) * apart, dFdy(freeUV) * apart);
    // In a camera's image with a transparent background, additive effects such as fire have an alpha of 0. To make them visible, alpha is
    // raised to the brightness of the pixel.
    if (_Light.z > 0.5) {
        texel.a = min(max(max(texel.r, texel.g), max(texel.b, texel.a)), 1.0);
        texel.rgb /= max(texel.a, 0.002); // the image is premultiplied by alpha
    }
    if (_Light.x > 0.5) texel.rgb = toScreen(texel.rgb);
    return texel;
}

vec3 toned(vec3 c) {
    int mode = int(effect.x * 255.0 + 0.5);
    float grey = dot(c, vec3(0.299, 0.587, 0.114));
    if (mode == 1) return mix(c, vec3(grey), effect.y);
    if (mode == 2) return mix(c, grey * vec3(1.07, 0.74, 0.43), effect.y);
    if (mode == 3) return mix(c, 1.0 - c, effect.y);
    return c;
}

vec3 tinted(vec3 c) {
    int mode = int(effect.z * 255.0 + 0.5);
    vec3 result = mode == 1 ? tint.rgb : mode == 2 ? c + tint.rgb : mode == 3 ? c - tint.rgb : c * tint.rgb;
    return clamp(mix(c, result, effect.w), 0.0, 1.0);
}

vec4 canvasColor(vec4 texel) {
    vec4 c = vec4(tinted(toned(texel.rgb)), texel.a * tint.a);
    vec4 inside = clamp(vec4(canvasPoint - _ClipArea.xy, _ClipArea.zw - canvasPoint) / _ClipSoftness, 0.0, 1.0);
    c.a *= min(inside.x, inside.z) * min(inside.y, inside.w);
    // Masks ignore the nearly transparent pixels that paint programs often leave around a shape in a texture.
    // But a mask still works if its own colour is nearly transparent.
    if (min(c.a * 255.0, texel.a) < _MaskLeastAlpha) discard;
    if (_Light.y > 0.5) c.rgb = toLight(c.rgb);
    return c;
}
#endif
