using Engine.Entities;

namespace Norq;

/// <summary>The objects that scripts put on the map.</summary>
[InGroup<MapGroup>]
public sealed partial class TerrainObjectSystem : GameSystem;
