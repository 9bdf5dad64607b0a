using Engine;

namespace Norq;

/// <summary>What the terrain is drawn with.</summary>
[Stored]
public sealed partial class TerrainRendererData : DataAsset;
