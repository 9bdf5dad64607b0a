using Engine;

namespace Norq;

/// <summary>Paints blocks alone.</summary>
[Stored]
public sealed partial class TerrainBlockRenderer : BlockRenderer;
