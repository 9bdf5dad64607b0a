using Engine.Entities;

namespace Norq;

/// <summary>Draws the map from its baked data.</summary>
public sealed partial class TerrainSystem : GameSystem
{
    public void Init(TerrainRuntimeData data, TerrainRendererData? renderer) { }
}
