using Engine.Entities;

namespace Norq;

/// <summary>Groups of units that march and fight together.</summary>
[InGroup<UnitGroupSystemGroup>]
public sealed partial class UnitGroupSystem : GameSystem;
