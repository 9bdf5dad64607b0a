using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// The height of the ground, for jobs. The entity of the <see cref="TerrainAltitudeSystem"/> has this component while a map is loaded.
/// </summary>
public struct TerrainAltitude : IComponent
{
    public NativeQuadTree<TerrainRuntimeData.NavAltitude> altitudes;

    /// <summary>Returns 0 without a map.</summary>
    public readonly float SampleAltitude(Vector2 point) => altitudes.IsCreated ? TerrainRuntimeData.SampleAltitude(altitudes, point) : 0;
    public readonly float SampleAltitude(float x, float z) => SampleAltitude(new Vector2(x, z));
}

/// <summary>Lets the <see cref="TerrainAltitudeSystem"/> move the entity onto the ground, or to an offset above it.</summary>
public struct Altitude : IComponent, IEnableable
{
    public float offset;
}
