#shader Engine/Lit
#pass Forward
#pass ShadowCaster bias 2
#pass DepthOnly
#define SOLID
#include LitSurface
