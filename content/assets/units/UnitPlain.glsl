// Draws tin figures, and can let them dissolve. The shader Norq/Unit can't do that, but its figures are also visible
// through objects in front of them.
#shader Norq/UnitPlain
#queue 2550
#pass Forward blend alpha stencil always reference 128 pass replace
#pass ShadowCaster bias 2
#property _Shine float 0.25
#define DISSOLVES
#include Surface
