using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Strengthens or weakens all of a team who stand near it.</summary>
[Stored]
public sealed partial class ArcadeAreaBuff : Component
{
    public ArcadeTeam team;
    public ArcadeUnit.Buff.Type type;

    public static void InitializeAreaBuffs(Entity leader, Transform transform) { }
}
