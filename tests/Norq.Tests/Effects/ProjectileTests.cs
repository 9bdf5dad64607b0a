/*
 * Fires salvoes of projectiles on a ShotRange and follows them to the target 10 units ahead, where
 * they stop at 9.9. Salvo builds the template, whose children are the visible parts; each test
 * puts it into range.authored, calls Fire and advances the frames with Until or Frame. The tests
 * compare frame numbers, positions, hits and the count of entities. The last test calls
 * ProjectileSystem.Track directly and needs no world.
 */
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Tests shots that consist of projectiles, which fly along curves.</summary>
public class ProjectileTests
{
    static SceneObject Salvo(int parts, float velocity = 20, float fadeTime = 0.25f)
    {
        SceneObject template = ShotRange.Template("salvo", BulletType.Projectile, fadeTime, duration: 0.2f, parts);
        UnitEffectProjectile view = template.AddComponent<UnitEffectProjectile>();
        view.info.physics = new ProjectilePhysics { velocity = velocity, lookAt = true };
        // The single shape serves for every distance and is scaled to it: at 9.9 its tangents are
        // 9.9 / 2 = 4.95 high, so the top of the curve is at 3/4 of that, about 3.7.
        view.info.curves = [new ProjectileCurve { distance = 1, startTangent = Vector3.up, endTangent = Vector3.up }];
        // The null entry shows that the list may have gaps. Without parts there is no child to put
        // into it.
        if (parts > 0) view.info.hideImmediatelyWhenHited = [template.transform.GetChild(0).sceneObject, null!];
        return template;
    }

    [Fact]
    public void Parts_fly_in_a_curve_and_the_first_to_arrive_hits() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Salvo(2);
        int before = range.entities;
        range.Fire();
        range.Until(() => range.PositionOf(0).z > 5);
        Assert.InRange(range.PositionOf(0).y, 3.5f, 3.8f); // three quarters of the tangents' height, at the top of the curve
        Assert.True(range.instance!.transform.GetChild(0).sceneObject.activeSelf);
        range.Until(() => range.PositionOf(0).z > 7);
        range.Frame(0); // while time is paused, the parts keep their direction
        // Beyond the middle of the curve the part sinks, so its forward direction points down.
        Assert.InRange(range.instance.transform.GetChild(0).forward.y, -0.9f, -0.1f);
        int hit = range.Until(() => range.world.IsEnabled<AttackShot.Landed>(range.shot));
        Assert.Equal("(0.00, 0.00, 9.90)", range.PositionOf(0).ToString());
        // The hit appears one frame after the shot is marked as landed.
        Assert.Equal(hit + 1, range.Until(() => range.hits.Length > 0));
        // Each projectile of the shot moves one child of the scene object.
        Assert.Equal(range.PositionOf(0), range.instance.transform.GetChild(0).position);
        // Just the first child is in hideImmediatelyWhenHited, so the second stays visible until
        // the shot ends.
        Assert.False(range.instance.transform.GetChild(0).sceneObject.activeSelf);
        Assert.True(range.instance.transform.GetChild(1).sceneObject.activeSelf);
        // The fadeTime of 0.25 takes four frames, and the shot is gone one frame later.
        Assert.Equal(hit + 5, range.Until(() => range.shot == Entity.Null));
        for (int i = 0; i < 4; i++) range.Frame();
        // Two parts flew but the salvo causes a single hit, which is the one extra entity.
        Assert.Equal((before, 1), (range.entities - 1, range.hits.Length));
    });

    [Theory]
    [InlineData(0.2f, 9.9f)] // the target moves too little to change the path of the projectiles
    [InlineData(4, 13.9f)]
    public void Projectile_parts_follow_a_target_that_moved(float distance, float landed) => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Salvo(2);
        range.Fire();
        range.Until(() => range.PositionOf(0).z > 1);
        // The target moves in mid-flight. After a move of 0.2 the part still lands at 9.9, yet the
        // hit is placed at 10.1, 0.1 before the new position; after 4 both are at 13.9.
        range.MoveTarget(new Vector3(0, 0, 10 + distance));
        range.Until(() => range.hits.Length > 0);
        Assert.Equal(landed, range.PositionOf(0).z, 1);
        Assert.Equal(distance + 9.9f, range.hits[0].translation.z, 1);
    });

    [Fact]
    public void Salvoes_hit_even_without_parts_or_a_scene_object() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Salvo(0);
        range.Fire();
        range.Until(() => range.hits.Length > 0);
        range.Until(() => range.shot == Entity.Null);

        range.Fire();
        // The template disappears right after Fire, before a frame has run, and the shot must
        // still hit.
        Object.DestroyNow(range.authored.trajectory);
        range.Until(() => range.shot == Entity.Null);
        Assert.Equal([range.target, range.target], range.hits.Select(static hit => hit.receiver));
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)] // the data of the shooter's attacks is unloaded
    public void Projectiles_of_a_missing_shooter_hit_nothing(bool hasDied) => TestEngine.Run(() =>
    {
        using var log = new LogLines();
        using var range = new ShotRange();
        range.authored.trajectory = Salvo(3);
        int before = range.entities;
        range.Fire();
        range.Until(() => range.PositionOf(0).z > 5);
        if (hasDied) range.world.Destroy(range.emitter);
        else range.Forget();
        range.Until(() => range.shot == Entity.Null);
        for (int i = 0; i < 4; i++) range.Frame();
        // A destroyed shooter is itself one entity less. Apart from that the count must return to
        // its start, with no hit among the entities.
        Assert.Equal((before - (hasDied ? 1 : 0), 0), (range.entities, range.hits.Length));
        Assert.Empty(log);
    });

    [Fact]
    public void Only_four_salvoes_of_one_attack_fly_at_once() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        // Without velocity the projectiles don't arrive, so the salvoes stay in flight and can be
        // counted.
        range.authored.trajectory = Salvo(1, velocity: 0);
        for (int i = 0; i < 7; i++)
        {
            range.Fire();
            range.Frame();
        }
        for (int i = 0; i < 4; i++) range.Frame();
        Assert.Equal((4, 0), (range.world.Query().All<ProjectileSystem.Projectile>().Build().Count, range.hits.Length));
    });

    [Fact]
    public void A_part_flies_straight_to_its_target_and_stops_there()
    {
        // At time 0.5 the part already flies at 10 + 4 * 0.5 = 12. During the next 0.1 seconds its
        // average speed is 12.2, which makes the step of 1.22.
        var part = new ProjectileSystem.ProjectileChild { physics = new ProjectilePhysics { velocity = 10, accelerated = 4 }, time = 0.5f };
        Assert.Equal("(0.00, 0.00, 1.22)", ProjectileSystem.Track(ref part, default, new Vector3(0, 0, 2), 0.1f).ToString());
        Assert.False(part.hit);
        // The step would be longer than the distance of 1, so the part ends exactly on the target
        // and is marked as a hit.
        Assert.Equal(new Vector3(0, 0, 1), ProjectileSystem.Track(ref part, default, new Vector3(0, 0, 1), 0.1f));
        Assert.True(part.hit);
        // A part without any speed still hits if it starts at its target.
        part = default;
        Assert.Equal(Vector3.one, ProjectileSystem.Track(ref part, Vector3.one, Vector3.one, 0.1f));
        Assert.True(part.hit);
    }
}
