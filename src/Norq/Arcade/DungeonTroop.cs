using Engine;

namespace Norq;

/// <summary>Where a troop of a dungeon stands.</summary>
[Stored]
public sealed partial class DungeonTroop : Engine.Behaviour
{
    [ArcadeFilter("TEAM")] public ArcadeFilterContainer? filters = new();
    public int troopIndex, id;
}
