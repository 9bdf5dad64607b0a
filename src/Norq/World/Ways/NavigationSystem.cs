using Engine.Entities;

namespace Norq;

/// <summary>Finds ways over the map's grid and keeps what blocks them.</summary>
[InGroup<MapGroup>]
public sealed partial class NavigationSystem : GameSystem;
