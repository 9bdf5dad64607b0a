// An image with optional effects: a second texture, a mask, distortion and dissolving. Each texture can be rotated,
// tiled and scrolled.
#shader Norq/UI/UberEffects
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha target [_Dst1] write off cull none
#property _Dst1 float 10
#property _AlphaScale float 1
#property _MainColor color 1 1 1 1
#property _MainTexRGB float 1
#property _MaintexPower float 1
#property _UseMask01 float 0
#property _MainTex2 texture white
#property _Mask1 texture white
#property _DisturbanceTex1 texture white
#property _DissolveTex1 texture white
#keyword _USEMAINTEX2_ON _USEDISTURBANCE_ON _USE_DISSOLVE_ON _USEVERTEXOFFSET_ON
#ifdef _USEVERTEXOFFSET_ON
#define CANVAS_MOVES
#endif
#include CanvasSurface

#if defined(VERTEX) && defined(CANVAS_MOVES)
uniform vec4 _VertexOffsetAxial;
uniform float _VertexOffsetScale;
uniform float _VertexOffsetTillingU, _VertexOffsetTillingV, _VertexOffsetSpeedU, _VertexOffsetSpeedV;

// Moves vertices back and forth in a sine wave. The phase depends on a vertex's texture coordinates, multiplied by the
// tiling, so that the image's corners can move at different times.
vec3 canvasMoved(vec3 position, vec2 at) {
    vec2 tiling = vec2(_VertexOffsetTillingU, _VertexOffsetTillingV);
    vec2 speed = vec2(_VertexOffsetSpeedU, _VertexOffsetSpeedV);
    vec2 turn = at * tiling + speed * _Time.x;
    return position + _VertexOffsetAxial.xyz * _VertexOffsetScale * sin(1.5708 * (turn.x + 2.0 * turn.y));
}
#endif

#ifdef FRAGMENT
uniform float _AlphaScale, _MainTexRGB, _MaintexPower, _MainTexRotator, _MainTexU1, _MainTexV1;
uniform vec4 _MainColor, _MainTex_ST;
uniform sampler2D _MainTex2, _Mask1, _DisturbanceTex1, _DissolveTex1;
uniform vec4 _Main2Color, _MainTex2_ST, _Mask1_ST, _DisturbanceTex1_ST, _DissolveTex1_ST, _DissolveWidthColor;
uniform float _MainTex2RGB, _MainTex2Power, _MainTex2Rotator, _MainTex2SpeedU, _MainTex2SpeedV;
uniform float _UseTexBlend, _TexBlendValue;
uniform float _UseMask01, _Mask1RGB, _Mask1Power, _MaskRotator1, _MaskSpeedU1, _MaskSpeedV1;
uniform float _DisturbanceScaleU, _DisturbanceScaleV, _UseDisturbanceADD;
uniform float _DisturbanceTex1Rotator, _DisturbanceTex1U, _DisturbanceTex1V, _DisturbanceTex1RGB;
uniform float _DissolveTex1RGB, _DissolveRotator, _DissolveTex_U, _DissolveTex_V;
uniform float _DissolveIntensityCustom1z1, _SoftaDissolve1, _DissolveWidth;

// Returns the coordinates at which a texture is sampled: rotated about the image's centre, tiled and scrolled.
vec2 place(vec2 at, vec4 tiling, float degrees, vec2 flow) {
    float turn = radians(degrees);
    at = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * (at - 0.5) + 0.5;
    return at * tiling.xy + tiling.zw + flow * _Time.x;
}

// Returns a texture's value as one number: its red channel if it has colours, or else its alpha.
float channel(vec4 texel, float isColour) { return isColour > 0.5 ? texel.r : texel.a; }

void main() {
    vec2 at = canvasUV();
#ifdef _USEDISTURBANCE_ON
    vec2 flow = vec2(_DisturbanceTex1U, _DisturbanceTex1V);
    vec4 waves = texture(_DisturbanceTex1, place(at, _DisturbanceTex1_ST, _DisturbanceTex1Rotator, flow));
    float push = channel(waves, _DisturbanceTex1RGB);
    at += (push - (_UseDisturbanceADD > 0.5 ? 0.0 : 0.5)) * vec2(_DisturbanceScaleU, _DisturbanceScaleV);
#endif
    vec4 texel = canvasTexel(place(at, _MainTex_ST, _MainTexRotator, vec2(_MainTexU1, _MainTexV1)));
    if (_MainTexRGB < 0.5) texel.rgb = vec3(1);
    texel.rgb = pow(texel.rgb, vec3(_MaintexPower));
    texel *= _MainColor;
#ifdef _USEMAINTEX2_ON
    vec4 over = texture(_MainTex2, place(at, _MainTex2_ST, _MainTex2Rotator, vec2(_MainTex2SpeedU, _MainTex2SpeedV)));
    over.rgb = pow(_MainTex2RGB > 0.5 ? over.rgb : vec3(over.a), vec3(_MainTex2Power)) * _Main2Color.rgb;
    if (_UseTexBlend < 0.5) texel.rgb *= over.rgb;
    else if (_UseTexBlend < 1.5) texel.rgb += over.rgb * over.a * _Main2Color.a;
    else texel.rgb = mix(texel.rgb, over.rgb, _TexBlendValue);
#endif
    if (_UseMask01 > 0.5) {
        vec4 mask = texture(_Mask1, place(at, _Mask1_ST, _MaskRotator1, vec2(_MaskSpeedU1, _MaskSpeedV1)));
        texel.a *= pow(channel(mask, _Mask1RGB), _Mask1Power);
    }
#ifdef _USE_DISSOLVE_ON
    vec2 drift = vec2(_DissolveTex_U, _DissolveTex_V);
    vec4 grain = texture(_DissolveTex1, place(at, _DissolveTex1_ST, _DissolveRotator, drift));
    float left = channel(grain, _DissolveTex1RGB) - _DissolveIntensityCustom1z1;
    texel.rgb = mix(_DissolveWidthColor.rgb, texel.rgb, smoothstep(0.0, max(_DissolveWidth, 0.001), left));
    texel.a *= smoothstep(0.0, max(_SoftaDissolve1 * 0.1, 0.001), left);
#endif
    texel.a *= _AlphaScale;
    color = canvasColor(texel);
}
#endif
