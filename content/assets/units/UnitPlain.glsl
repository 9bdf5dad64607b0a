// Tin figures that aren't visible through objects in front of them, and those that dissolve.
#shader Norq/UnitPlain
#queue 2550
#pass Forward blend alpha stencil always reference 128 pass replace
#pass ShadowCaster bias 2
#property _Shine float 0.25
#define DISSOLVES
#include Surface
