// Colours the cells of a building plot: free cells, those under the house that the player is placing, and those that
// other houses occupy.
#shader Terrain/Cells
#pass Forward cull front depth always write off blend alpha
#property _MainTex texture black
#property _Offset vector 0 0 1 1
#include DecalBox

#ifdef FRAGMENT
// A pixel for each cell. Red: 1 if building is allowed. Green: 1 under the house that the player is placing, 0.04 under
// other houses.
uniform sampler2D _MainTex;
uniform vec4 _Offset;           // corner and size of the area that the texture covers
out vec4 color;

void main() {
    vec3 world = receiver().world;
    vec2 place = (world.xz - _Offset.xy) / _Offset.zw, cell = abs(fract(world.xz * 4.0) - 0.5);
    vec2 mask = texture(_MainTex, place).rg;
    bool isFree = mask.r > 0.5, isCarried = mask.g > 0.5, isTaken = mask.g > 0.0 && !isCarried;
    vec3 paint = isCarried ? vec3(0.03, 0.42, 0.30) : vec3(0.62, 0.82, 0.50);
    if (isTaken || isCarried && !isFree) paint = vec3(0.78, 0.13, 0.07);
    float cover = isCarried ? 0.85 : isTaken ? 0.5 : isFree ? 0.3 : 0.0;
    // From far away, lines between cells would flicker, so their average colour is drawn instead. `blur` is roughly
    // the number of cells per pixel.
    float blur = length(fwidth(world.xz * 4.0));
    float line = smoothstep(0.42 - 0.5 * blur, 0.42 + 0.5 * blur, max(cell.x, cell.y));
    line = mix(line, 0.29, clamp(2.0 * blur - 0.4, 0.0, 1.0));
    color = vec4(withFog(paint, world), cover * (1.0 - 0.45 * line));
}
#endif
