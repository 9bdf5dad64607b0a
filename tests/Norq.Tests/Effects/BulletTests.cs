/*
 * Checks shots that fly as bullets, from launch through hit to cleanup, and the calculations that
 * fit bullet particles to a distance. The shot tests set up a ShotRange, give it a trajectory
 * template, fire, and run frames with Until until a condition holds. They take a disabled
 * BulletSystem.Bullet component as the sign of the launch, and a shot equal to Entity.Null as its
 * end. The remaining tests build particle systems themselves and call Modify directly.
 */
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Shots whose flight is only visual: they hit after a certain time.</summary>
public class BulletTests
{
    static SceneObject Bullet(float flyTime)
    {
        SceneObject template = ShotRange.Template("bullet", BulletType.Bullet, fadeTime: 0.3f, duration: 0.2f);
        template.AddComponent<UnitEffectBullet>().info.flyTime = flyTime;
        return template;
    }

    [Fact]
    public void A_bullet_hits_after_its_flight_time_and_ends_after_fading() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Bullet(0.5f);
        range.authored.source = ShotRange.Template("flash", BulletType.Bullet, 0, duration: 0.25f);
        // Counted before firing, so that entities left over from the shot can be detected at the
        // end.
        int before = range.entities;
        range.Fire();
        int launch = range.Until(() => !range.world.IsEnabled<BulletSystem.Bullet>(range.shot));
        Assert.Equal(0.94f, range.world.Get<EffectSystem.EffectDestroyAfter>(range.shot).time, 4);
        Assert.True(range.instance!.transform.GetChild(0).sceneObject.activeSelf);

        // A target that moves during the bullet's flight is hit at its new position.
        range.MoveTarget(new Vector3(0, 0, 20));
        // The hit comes 8 frames after the launch, so the result of Until has to be comparable
        // between calls.
        Assert.Equal(launch + 8, range.Until(() => range.hits.Length > 0));
        HitEvent hit = range.hits[0];
        // The hit lies 0.1 short of the target's new z of 20, which shows that the position is
        // taken after the move and not at launch.
        Assert.Equal((range.emitter, range.target, "(0.00, 0.00, 19.90)"), (hit.emitter, hit.receiver, hit.translation.ToString()));
        Assert.Equal((UnitData.Animation.ATTACK, 0f), (hit.animation, hit.attack));
        range.Until(() => range.shot == Entity.Null);
        for (int i = 0; i < 4; i++) range.Frame();
        // All entities of the shot are gone. The hit event remains, because the system that removes such events doesn't run here.
        Assert.Equal((before, 1), (range.entities - 1, range.hits.Length));
    });

    [Fact]
    public void Components_on_a_bullet_can_create_entities() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Bullet(0.5f);
        SceneObject part = range.authored.trajectory.transform.GetChild(0).sceneObject;
        part.AddComponent<Breeder>();
        // The part starts inactive, so its component does not wake together with the rest of the
        // instance but only when the part is activated.
        part.SetActive(false);
        range.Fire();
        // There is no assertion: the test passes if the shot gets as far as its hit although
        // entities are created on the way.
        range.Until(() => range.hits.Length > 0);
    });

    [Fact]
    public void A_bullet_of_a_destroyed_shooter_hits_nothing() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Bullet(0.5f);
        range.Fire();
        range.Until(() => !range.world.IsEnabled<BulletSystem.Bullet>(range.shot));
        // The shooter disappears after the launch but before the hit, while the bullet is still in
        // flight.
        range.world.Destroy(range.emitter);
        // Waits for the end of the shot, since an empty list of hits would prove nothing while the
        // bullet is still flying.
        range.Until(() => range.shot == Entity.Null);
        Assert.Empty(range.hits);
    });

    [Fact]
    public void A_bullet_without_a_scene_object_still_hits() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Bullet(0.5f);
        range.Fire();
        // Destroyed after firing but before the next frame, so the shot exists but its template
        // can no longer provide a scene object.
        Object.DestroyNow(range.authored.trajectory);
        range.Until(() => range.hits.Length > 0);
        range.Until(() => range.shot == Entity.Null);
        Assert.Equal(range.target, Assert.Single(range.hits).receiver);
    });

    [Fact]
    public void A_bullet_that_is_culled_hits_immediately() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        // With a flight time of 5, a hit within the two frames below can only be the result of
        // culling.
        range.authored.trajectory = Bullet(5);
        range.Fire();
        range.Until(() => range.shot != Entity.Null && !range.world.IsEnabled<BulletSystem.Bullet>(range.shot));
        range.world.Add(range.emitter, new Unit.Fallback { CullAttackEffect = true });
        range.Frame();
        range.Frame();
        Assert.Equal((Entity.Null, range.target), (range.shot, Assert.Single(range.hits).receiver));
    });

    static ParticleSystem Particles(System.Action<ParticleSystem> author)
    {
        ParticleSystem particles = new SceneObject("particles").AddComponent<ParticleSystem>();
        author(particles);
        return particles;
    }

    static void Scale(ParticleSystem particles, float scale) => particles.transform.localScale = new Vector3(scale, scale, scale);

    [Fact]
    public void Bullet_particles_are_adjusted_to_the_distance() => TestEngine.Run(() =>
    {
        Vector3 there = new(0, 0, 10);
        ParticleSystem fast = Particles(static p =>
        {
            Scale(p, 2);
            ParticleSystem.MainModule main = p.main;
            (main.startSpeed, main.startDelay, main.scalingMode) = (20, 0.1f, ParticleSystemScalingMode.Local);
        });
        // The scale of 2 doubles the start speed of 20 to 40, so a distance of 10 takes 10 / 40 =
        // 0.25. The result adds the start delay of 0.1, while the particles' lifetime does not
        // include it.
        Assert.Equal((0.35f, 0.25f), (new UnitEffectAtkBulletNodeLifeTime { particle = fast }.Modify(there), fast.main.startLifetime));

        ParticleSystem blown = Particles(static p =>
        {
            ParticleSystem.MainModule main = p.main;
            main.startSpeed = 0;
            (p.velocityOverLifetime.enabled, p.velocityOverLifetime.x, p.velocityOverLifetime.y) = (true, 3, 4);
        });
        var node = new UnitEffectAtkBulletNodeLifeTime { particle = blown };
        // The start speed is 0, so only the velocity module counts: (3, 4) has length 5, and 10 /
        // 5 = 2.
        Assert.Equal(2, node.Modify(there));
        blown.velocityOverLifetime.enabled = false;
        // Nothing moves the particles any more. The result is then the finite value 10, not a
        // division by zero.
        Assert.Equal(10, node.Modify(there));

        ParticleSystem stretched = Particles(static p =>
        {
            Scale(p, 2);
            ParticleSystem.MainModule main = p.main;
            (main.startSize, main.startLifetime) = (1.5f, 0.7f);
        });
        Assert.Equal(0.7f, new UnitEffectAtkBulletNodeLengthScale { particle = stretched }.Modify(new Vector3(0, 0, 6)));
        // The length is the distance divided by the scaled particle size, with a negative sign: -6
        // / (1.5 * 2) = -2. The result of Modify is just the unchanged start lifetime.
        Assert.Equal(-2, stretched.GetComponent<ParticleRenderer>()!.lengthScale);

        ParticleSystem volume = Particles(static p =>
        {
            Scale(p, 2);
            p.shape.shapeType = ParticleShapeType.Sphere;
        });
        var cone = new UnitEffectAtkBulletNodeVolumeCone { particle = volume };
        cone.Modify(there);
        Assert.Equal(5, volume.shape.length);
        volume.shape.shapeType = ParticleShapeType.ConeVolume;
        // Sets another length first, so that the 5 below must come from Modify: distance 10
        // divided by scale 2.
        volume.shape.length = 1;
        cone.Modify(there);
        Assert.Equal(5, volume.shape.length);
    });

    /// <summary>
    /// A node with a fixed duration, which allows testing how a bullet chooses among its nodes
    /// without real particle calculations.
    /// </summary>
    sealed class Takes(float time) : UnitEffectAtkBulletNode
    {
        public override float Modify(Vector3 destination) => time;
    }

    /// <summary>
    /// Without nodes the result is -1. A duration of 0 is skipped, so { 0, 0.3 } gives 0.3, while a
    /// negative one counts as a duration and is returned as it is. Later nodes do not matter: {
    /// 0.3, 0.7 } gives 0.3, not the maximum or the sum.
    /// </summary>
    [Theory]
    [InlineData(new float[0], -1)]
    [InlineData(new[] { 0, 0.3f }, 0.3f)]
    [InlineData(new[] { 0.3f, 0.7f }, 0.3f)]
    [InlineData(new[] { -2f }, -2)]
    public void The_first_particles_with_a_duration_determine_the_flight_time(float[] nodes, float seconds) => TestEngine.Run(() =>
    {
        UnitEffectBullet bullet = new SceneObject("bullet").AddComponent<UnitEffectBullet>();
        ParticleSystem any = Particles(static _ => { });
        bullet.info.nodes = [.. nodes.Select(node => new Takes(node) { particle = any })];
        Assert.Equal(seconds, bullet.Modify(default));
    });
}
