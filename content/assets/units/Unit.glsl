// Tin figures that are visible through objects in front of them. They mark the stencil, so that figures aren't visible
// through each other.
#shader Norq/Unit
#queue 2550
#pass Behind depth greater write off blend alpha stencil notequal reference 128 pass replace
#pass Forward blend alpha stencil always reference 128 pass replace
#pass ShadowCaster bias 2
#property _Shine float 0.25
#include Surface
