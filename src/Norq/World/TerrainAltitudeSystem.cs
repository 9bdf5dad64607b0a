using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>How high the ground is.</summary>
[InGroup<MapGroup>]
public sealed partial class TerrainAltitudeSystem : GameSystem
{
    public void Init(Vector2 size, TerrainRuntimeData.TerrainNavs navs) { }
}
