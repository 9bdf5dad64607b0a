using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Units, their shots and all that is seen of them, together.</summary>
public class FightTests
{
    const int SHOOTERS = 100;

    [Fact]
    public void A_steady_fight_hits_and_leaves_no_garbage() => TestEngine.Run(() =>
    {
        var fight = new ShooterFight(SHOOTERS, isSeen: true);
        Assert.InRange(fight.hits, SHOOTERS / 2, SHOOTERS * 10);
        Assert.False(Framework.DefaultWorld.Query().All<TemplateEntitySystem.TemplateInstance, Parent>().Build().IsEmpty); // somebody sees it
        Assert.Equal(0, Memory.Garbage(static () =>
        {
            for (int i = 0; i < 40; i++) ShooterFight.Frame();
        }));
    });
}
