#shader Engine/Unlit
#pass Forward
#include UnlitSurface
