// Effects for an image: masking, dissolving in flakes with a coloured edge like burning paper, and a glitch that shifts
// strips of the image or of its colour channels.
#shader Hidden/UI/UberEffects
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha write off cull none
#property _MainTex_SpriteTexelSize vector 256 256 1 1
#property _UberTex texture white
#property _UberDissolve float 0
#property _UberDissolveColor color 1 1 1 1
#property _UberDissolveWidth float 0.5
#property _UberDissolveSoftness float 0.5
#property _UberGlitchAmplitude float 0
#property _UberGlitchColorScatter float 0
#property _UberGlitchDir float 0
#keyword UI_UBER_EFFECTS_MASK
#keyword UI_UBER_EFFECTS_DISSOLVE
#keyword UI_UBER_EFFECTS_GLITCH_NONE UI_UBER_EFFECTS_GLITCH_RG UI_UBER_EFFECTS_GLITCH_DIR
#include CanvasSurface

#ifdef FRAGMENT
uniform vec4 _MainTex_SpriteTexelSize;
uniform sampler2D _UberTex;
uniform vec4 _UberTex_ST;
uniform float _UberDissolve, _UberDissolveWidth, _UberDissolveSoftness;
uniform vec4 _UberDissolveColor;
uniform float _UberGlitchAmplitude, _UberGlitchColorScatter, _UberGlitchDir;

float spot(vec2 at) { return fract(sin(dot(at, vec2(127.1, 311.7))) * 43758.5453); }

float flakes(vec2 at) {
    vec2 cell = floor(at), part = smoothstep(0.0, 1.0, at - cell);
    float low = mix(spot(cell), spot(cell + vec2(1, 0)), part.x);
    float high = mix(spot(cell + vec2(0, 1)), spot(cell + vec2(1, 1)), part.x);
    return mix(low, high, part.y);
}

void main() {
    vec2 at = canvasUV();
    vec4 texel;
#if defined(UI_UBER_EFFECTS_GLITCH_RG) || defined(UI_UBER_EFFECTS_GLITCH_DIR)
    float strip = spot(vec2(floor(at.y * 12.0), floor(_Time.x * 12.0))) - 0.5;
    vec2 way = vec2(cos(_UberGlitchDir), sin(_UberGlitchDir));
#ifdef UI_UBER_EFFECTS_GLITCH_DIR
    at += way * strip * _UberGlitchAmplitude;
#endif
    vec2 apart = way * strip * _UberGlitchColorScatter;
    texel = canvasTexel(at);
    texel.r = canvasTexel(at + apart).r;
    texel.b = canvasTexel(at - apart).b;
#else
    texel = canvasTexel(at);
#endif
#ifdef UI_UBER_EFFECTS_MASK
    texel.a *= texture(_UberTex, at * _UberTex_ST.xy + _UberTex_ST.zw).a;
#endif
#ifdef UI_UBER_EFFECTS_DISSOLVE
    vec2 grain = at * _MainTex_SpriteTexelSize.xy / 24.0;
    float paper = 0.62 * flakes(grain) + 0.38 * flakes(grain * 2.7);
    float left = paper - _UberDissolve * (1.0 + _UberDissolveWidth) + _UberDissolveWidth;
    float soft = max(_UberDissolveSoftness * 0.2, 0.004);
    float whole = smoothstep(_UberDissolveWidth - soft, _UberDissolveWidth + soft, left);
    texel.rgb = mix(_UberDissolveColor.rgb, texel.rgb, whole);
    texel.a *= smoothstep(0.0, soft, left);
#endif
    color = canvasColor(texel);
}
#endif
