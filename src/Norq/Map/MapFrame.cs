using System;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Updates the camera's view of the map, ground heights, paths and objects placed by scripts. Units and effects are updated after this
/// group.
/// </summary>
[InGroup<SimulationGroup>]
public sealed class MapGroup : SystemGroup
{
    protected override Type[] Order { get; } =
        [typeof(CameraSystem), typeof(TerrainAltitudeSystem), typeof(NavigationSystem), typeof(TerrainObjectSystem)];
}
