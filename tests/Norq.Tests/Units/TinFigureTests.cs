using Engine;
using Engine.Entities;
using Norq.Tests.Content;
using Xunit;
using Animation = Norq.UnitData.Animation;

namespace Norq.Tests.Units;

/// <summary>The demo game's figures, which are loaded from a packed bundle and used for units.</summary>
public class TinFigureTests
{
    [Theory]
    [InlineData("Swordsman", 0.5f, 0.6f, 2, 2)]
    [InlineData("Archer", 0.5f, 0.9f, 2, 1)]
    [InlineData("Drummer", 0.5f, 0.8f, 2, 1)]
    [InlineData("Cannon", 1.1f, 1.2f, 1, 1)]
    [InlineData("Rampart", 1, 0, 1, 0)]
    [InlineData("Peg", 0.5f, 0, 1, 0)]
    [InlineData("Fisher", 0.5f, 0.7f, 2, 1)]
    [InlineData("Mailplane", 0.1f, 0, 1, 0)]
    public void Demo_figures_can_be_used_as_units(
        string name, float radius, float attackTime, int idles, int attacks) => TestEngine.Run(() =>
    {
        string units = ContentFolders.PathIn(DemoGame.Remote, "Assets/units");
        using var log = new LogLines();
        using var world = new World("test");
        UnitData data = Bundle.Load(units).LoadAsset<UnitData>("units/" + name)!;
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), data, 1)
            .InitializeSteeringBehaviour(true).Build(LocalTransform.Identity);
        Assert.Equal(radius, world.Get<SteeringAgent>(unit).radius, 4);
        Assert.Equal(attackTime, data.animation!.GetAnimationTime("Attack"), 4);

        UnitAnimatorBlob animator = world.Get<Unit>(unit).animation.Value;
        Assert.Equal((idles, attacks, name == "Cannon"), (animator.idles, animator.attacks, animator.HasMesh(Unit.ATTACHMENT_TURRET)));
        Assert.True(animator.clips[(int)Animation.IDLE].From > 0, "frame 0 is the rest pose, so no clip may start there");
        Assert.True(attacks == 0 || animator.HasAnimation(Animation.DIE), "figures that can attack need a death animation");
        Assert.All(world.Get<Unit>(unit).hitPoint.Value.points, point => Assert.True(point.boneIndex >= 0));
        Assert.Empty(log);
    });

    [Fact]
    public void A_cannon_barrel_moves_with_its_carriage() => TestEngine.Run(() =>
    {
        Bundle units = Bundle.Load(ContentFolders.PathIn(DemoGame.Remote, "Assets/units"));
        UnitAnimatorBlob cannon = UnitAnimatorBlob.Create(units.LoadAsset<UnitData>("units/Cannon"));
        cannon.TryGetMeshRootBone(Unit.ATTACHMENT_TURRET, out int barrel);
        Vector3 At(int frame) => cannon.matrices[barrel + frame * cannon.bones].GetPosition();
        int attackStart = cannon.clips[(int)Animation.ATTACK].From;
        Assert.True((At(0) - new Vector3(0, 0.46f, 0)).magnitude < 0.001f);
        Assert.InRange(At(attackStart + 3).z, -0.21f, -0.15f); // the barrel recoils together with its carriage
        Assert.InRange(At(attackStart + 35).z, -0.001f, 0.001f);
    });
}
