using Engine.Entities;

namespace Norq;

/// <summary>The map's camera: how much of the map it shows and what it sees.</summary>
[InGroup<MapGroup>]
public sealed partial class CameraSystem : GameSystem;
