using Engine.Entities;

namespace Norq;

/// <summary>People who walk the map's roads.</summary>
public sealed partial class CivilianUnitSystem : GameSystem;
