using System;
using Engine.Entities;

namespace Norq;

/// <summary>
/// The map's share of a frame: what the camera sees, how high the ground is there, who goes where.
/// All that moves on the map comes after it.
/// </summary>
[InGroup<SimulationGroup>]
public sealed class MapGroup : SystemGroup
{
    protected override Type[] Order { get; } =
        [typeof(CameraSystem), typeof(TerrainAltitudeSystem), typeof(NavigationSystem), typeof(TerrainObjectSystem)];
}
