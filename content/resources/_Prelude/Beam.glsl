// The rotating beam of a lighthouse, seen from the side.
#shader Prelude/Beam
#queue 3000
#tag RenderType Transparent
#pass Forward blend alpha write off cull none
#include CanvasSurface

#ifdef FRAGMENT
void main() {
    // The integer part of uv.x is the lamp's number, which gives each beam another angle.
    float lamp = floor(uv.x), angle = _Time.x * 0.7 + lamp * 2.1, reach = cos(angle);
    vec2 at = vec2(uv.x - lamp, uv.y) * 2.0 - 1.0;
    float way = at.x / (abs(reach) < 0.02 ? 0.02 : reach);
    float width = 0.1 + 0.9 * way;
    float light = way < 0.0 ? 0.0 : max(1.0 - way, 0.0);
    light *= smoothstep(width, width * 0.55, abs(at.y)) * (0.75 - 0.25 * sin(angle));
    float glow = max(1.0 - length(at * vec2(9.0, 1.0)), 0.0);
    color = canvasColor(vec4(1, 1, 1, max(light, glow * glow * (0.6 - 0.4 * sin(angle)))));
}
#endif
