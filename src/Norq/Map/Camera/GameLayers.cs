using System.Runtime.CompilerServices;
using Engine;

namespace Norq;

/// <summary>The layers that cameras, picking and the terrain use. Stored scenes contain these numbers, so they must not change.</summary>
static class GameLayers
{
    internal const int UI = 5, TERRAIN = 8, TERRAIN_MASKS = 5;
    internal const int CITY_PLOT = TERRAIN + 1 + TERRAIN_MASKS, CITY_BUILDING = CITY_PLOT + 1;
    internal const int VIRTUAL_CAMERA = CITY_BUILDING + 1;

#pragma warning disable CA2255 // the program, the packing tool and tests all need the layers before their own code runs
    [ModuleInitializer]
#pragma warning restore CA2255
    internal static void Define()
    {
        Layers.Define(UI, "UI");
        Layers.Define(TERRAIN, "Terrain");
        for (int i = 0; i < TERRAIN_MASKS; i++) Layers.Define(TERRAIN + 1 + i, $"TerrainMask{i}");
        Layers.Define(CITY_PLOT, "CityPlot");
        Layers.Define(CITY_BUILDING, "CityBuilding");
        Layers.Define(VIRTUAL_CAMERA, "RigVirtualCamera");
    }
}
