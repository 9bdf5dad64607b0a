using Engine;

namespace Norq;

/// <summary>Paints where a town has room: see <see cref="TerrainConstructableBlocks.ProvideBlockRenderer"/>.</summary>
[Stored]
public sealed partial class TerrainConstructableBlockRenderer : BlockRenderer;
