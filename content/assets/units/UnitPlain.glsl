// Tin figures that are hidden by objects in front of them, unlike those with the shader Norq/Unit. Dissolving figures
// usually have this shader, too.
#shader Norq/UnitPlain
#queue 2550
#pass Forward blend alpha stencil always reference 128 pass replace
#pass ShadowCaster bias 2
#property _Shine float 0.25
#define DISSOLVES
#include Surface
