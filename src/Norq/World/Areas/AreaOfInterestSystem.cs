using Engine.Entities;

namespace Norq;

/// <summary>Finds the map's objects by where they stand.</summary>
public sealed partial class AreaOfInterestSystem : GameSystem;
