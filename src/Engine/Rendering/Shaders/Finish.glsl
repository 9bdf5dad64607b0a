// Processes a whole image, usually as the last step in drawing it. The keywords enable these steps:
// _SMOOTH_ON smooths edges, _CURVE_ON applies post-processing, _ENCODE_ON converts linear light to sRGB,
// _NOTHING_ON calculates alpha for transparent backgrounds.
#shader Engine/Finish
#pass Finish cull none depth always write off
#pass OnTop cull none depth always write off blend premultiplied
#keyword _CURVE_ON _ENCODE_ON _SMOOTH_ON _NOTHING_ON
#property _MainTex texture black
#property _Tint color 1 1 1 1
#property _Exposure float 1
#property _Contrast float 1
#property _Saturation float 1
#property _Vignette float 0
#include Screen

#ifdef FRAGMENT
uniform sampler2D _MainTex;
uniform vec4 _Tint;
uniform float _Exposure, _Contrast, _Saturation, _Vignette;
in vec2 uv;
out vec4 color;

#ifdef _SMOOTH_ON
uniform vec4 _MainTex_Texels;

vec4 at(vec2 pixels) { return texture(_MainTex, uv + pixels * _MainTex_Texels.xy); }
float brightness(vec4 c) { return sqrt(dot(c.rgb, vec3(0.3, 0.59, 0.11))); }
float corner(int x, int y) {
    ivec2 pixel = clamp(ivec2(uv * _MainTex_Texels.zw) + ivec2(x, y), ivec2(0), ivec2(_MainTex_Texels.zw) - 1);
    return brightness(texelFetch(_MainTex, pixel, 0));
}

// Smooths an edge by blending pixels along it. Blends over a shorter distance if the result would otherwise be brighter
// or darker than the pixel and its diagonal neighbours.
vec4 smoothed(vec4 middle) {
    float a = corner(-1, -1), b = corner(1, -1), c = corner(-1, 1), d = corner(1, 1), m = brightness(middle);
    float low = min(m, min(min(a, b), min(c, d))), high = max(m, max(max(a, b), max(c, d)));
    vec2 direction = vec2(c + d - a - b, a + c - b - d);
    direction = clamp(direction / (min(abs(direction.x), abs(direction.y)) + max((a + b + c + d) * 0.03, 0.008)), -8.0, 8.0);
    // A loop, because software rendering executes both branches of an "if" for every pixel:
    // in a group of pixels without any edge, the loop runs once, not four times.
    int reads = high - low > max(0.04, high * 0.1) ? 4 : 1, i = 0;
    vec4 near = vec4(0), far = vec4(0);
    do {
        vec4 texel = at(direction * vec4(-0.5, 0.5, -1.0 / 6.0, 1.0 / 6.0)[i]);
        if (i < 2) far += texel;
        else near += texel;
    } while (++i < reads);
    near *= 0.5;
    vec4 wide = (near + far * 0.5) * 0.5;
    float w = brightness(wide);
    return reads == 1 ? middle : w < low || w > high ? near : wide;
}
#endif

void main() {
    color = texture(_MainTex, uv);
#ifdef _SMOOTH_ON
    color = smoothed(color);
#endif
#ifdef _CURVE_ON
    vec3 c = color.rgb * _Tint.rgb * (_Exposure * max(1.0 - _Vignette * dot(uv - 0.5, uv - 0.5), 0.0));
    c = c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14);          // tone mapping: compresses bright colours softly
    c = mix(vec3(dot(c, vec3(0.2126, 0.7152, 0.0722))), c, _Saturation);
    color.rgb = clamp((c - 0.18) * _Contrast + 0.18, 0.0, 1.0);
#endif
#ifdef _ENCODE_ON
    color.rgb = toScreen(clamp(color.rgb, 0.0, 1.0));
#endif
#ifdef _NOTHING_ON
    // Raises alpha where the image is bright, because additive effects write colours but no alpha.
    // The brightness is squared, so that faint light hides little of what is behind the image.
    float light = max(max(color.r, color.g), color.b);
    color.a = min(max(color.a, light * light), 1.0);
#endif
}
#endif
