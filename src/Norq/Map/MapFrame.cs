using System;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Updates what the rest of the frame needs from the map: the camera's view, ground heights, paths and objects placed by scripts.
/// Everything that moves on the map is updated after this group.
/// </summary>
[InGroup<SimulationGroup>]
public sealed class MapGroup : SystemGroup
{
    protected override Type[] Order { get; } =
        [typeof(CameraSystem), typeof(TerrainAltitudeSystem), typeof(NavigationSystem), typeof(TerrainObjectSystem)];
}
