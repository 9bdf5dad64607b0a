#shader Engine/Unlit
#pass Forward
#define SOLID
#include UnlitSurface
