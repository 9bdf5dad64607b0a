using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Somebody in an authored battle, with tags that say whose side it is on and what it is for.</summary>
[Stored]
public partial class ArcadeActor : Component
{
    public ArcadeFilterContainer filters = new();

    public static bool IsEnemy(ArcadeTeam team, ArcadeTeam other) => team switch
    {
        ArcadeTeam.PLAYER or ArcadeTeam.ALLY => other == ArcadeTeam.ENEMY,
        ArcadeTeam.ENEMY => other is ArcadeTeam.PLAYER or ArcadeTeam.ALLY,
        _ => false,
    };

    public static Color GetTeamColor(ArcadeTeam team) => team switch
    {
        ArcadeTeam.PLAYER => new Color(52 / 255f, 188 / 255f, 0, 1),
        ArcadeTeam.ENEMY => new Color(1, 0.032f, 0.032f, 1),
        ArcadeTeam.ALLY => new Color(0, 0.198f, 1, 1),
        _ => new Color(186 / 255f, 186 / 255f, 186 / 255f, 1),
    };

    public static int FilterToID(string tag) => 0;
    public static int FilterToID(ArcadeTeam team) => 0;
    public static int CountActorsWith(IEnumerable<string> tags) => 0;

    public ArcadeTeam GetTeam() => ArcadeTeam.NEUTRAL;
    public bool Contains(string tag) => false;
    public bool Contains(int id) => false;
    public void Set(string tag) { }
    public void Set(int id) { }
    public void Remove(string tag) { }
    public void Remove(int id) { }
}
