/*
 * Fires laser shots on a ShotRange and follows them from growing to staying to fading out. Beam
 * builds the beam's template and Range adds the glow at the source and the sparks at the hit; Fire
 * then starts a shot, and Until or Frame advance the time. The tests read the progress from the
 * components of LaserSystem on range.shot and the visible shape from the line renderer of the
 * instance. Most of them also count entities or hits, to show that a beam leaves nothing behind
 * but its hit.
 */
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Beams that grow to their target, stay, and fade out.</summary>
public class LaserTests
{
    /// <summary>
    /// A fadeOutAnimaTime above zero also switches useFadeOutAnima on; with zero, the beam fades by
    /// pulling its start towards the target.
    /// </summary>
    static SceneObject Beam(float lightSpeed, float fadeOutAnimaTime = 0)
    {
        SceneObject template = ShotRange.Template("beam", BulletType.Laser, fadeTime: 0.2f, duration: 0.75f);
        SceneObject line = SceneObject.CreateTemplate("line");
        line.transform.SetParent(template.transform.GetChild(0), false);
        UnitEffectLaser view = template.AddComponent<UnitEffectLaser>();
        view.info.config = new LaserConfiguration
        {
            lightSpeed = lightSpeed, useFadeOutAnima = fadeOutAnimaTime > 0, fadeOutAnimaTime = fadeOutAnimaTime,
        };
        view.info.lines = [line.AddComponent<LineRenderer>()];
        // In local space the z of each position is the distance along the beam, whatever its
        // direction. Line depends on this.
        view.info.lines[0].useWorldSpace = false;
        view.info.hideWhenFadeout = [line];
        return template;
    }

    static ShotRange Range(SceneObject beam)
    {
        var range = new ShotRange();
        range.authored.trajectory = beam;
        range.authored.source = ShotRange.Template("glow", BulletType.Laser, 0, duration: 1);
        range.authored.hit = ShotRange.Template("sparks", BulletType.Laser, 0, duration: 1);
        return range;
    }

    /// <summary>
    /// Returns a copy of the component, so it has to be called again after each frame. It needs a
    /// shot that exists.
    /// </summary>
    static LaserSystem.Laser State(ShotRange range) => range.world.Get<LaserSystem.Laser>(range.shot);
    static Entity Sparks(ShotRange range) => range.world.Get<LaserSystem.LaserHit>(range.shot).value;
    /// <summary>
    /// Lists the z of the line's points. A full beam of length 9.9 has them at 0, 1/4, 3/4 and all
    /// of its length: "0 2.48 7.43 9.9".
    /// </summary>
    static string Line(ShotRange range)
    {
        LineRenderer line = range.View<UnitEffectLaser>().info.lines[0];
        return string.Join(" ", Enumerable.Range(0, line.positionCount)
            .Select(i => line.GetPosition(i).z.ToString("0.##", System.Globalization.CultureInfo.InvariantCulture)));
    }

    [Fact]
    public void A_beam_hits_once_and_follows_a_moving_target() => TestEngine.Run(() =>
    {
        using ShotRange range = Range(Beam(lightSpeed: 49.5f));
        int before = range.entities;
        range.Fire();
        // The scene object can appear later than the shot, hence the check for null before the
        // view is used.
        range.Until(() => range.instance != null && State(range).fadeIn > 0.1f, 0.01f);
        // After just over 0.1 seconds at 49.5 per second, the end of the beam is about 5 away.
        Assert.InRange(range.View<UnitEffectLaser>().info.lines[0].GetPosition(3).z, 4.5f, 7);
        float last = 0;
        // Keeps the last fadeIn seen before the hit. With steps of 0.01 that is 0.19, one step
        // before the 0.2 seconds are full.
        range.Until(() =>
        {
            if (range.hits.Length == 0) last = State(range).fadeIn;
            return range.hits.Length > 0;
        }, 0.01f);
        Assert.InRange(last, 0.1899f, 0.1901f); // a distance of 9.9 takes 0.2 seconds at this speed
        Assert.Equal("0 2.48 7.43 9.9", Line(range));

        // The new target is 10 away in direction (0.8, 0, 0.6). The sparks sit 0.1 before it, at
        // 9.9 times that direction: (7.92, 0, 5.94).
        range.MoveTarget(new Vector3(8, 0, 6));
        for (int i = 0; i < 3; i++) range.Frame(0.01f);
        Assert.Equal("(7.92, 0.00, 5.94)", range.world.Get<LocalTransform>(Sparks(range)).Position.ToString());
        Assert.Equal("(0.80, 0.00, 0.60)", range.instance!.transform.GetChild(0).GetChild(0).forward.ToString());

        // When the beam's time is over, its start moves to the target, so that the beam gets shorter and disappears.
        range.Until(() => range.world.IsEnabled<LaserSystem.LaserFadeOut>(range.shot), 0.01f);
        range.Until(() => State(range).fadeOut > 0.1f, 0.01f);
        Assert.InRange(range.View<UnitEffectLaser>().info.lines[0].GetPosition(0).z, 4.5f, 6);
        Assert.False(range.View<UnitEffectLaser>().info.hideWhenFadeout[0].activeSelf);
        range.Until(() => range.shot == Entity.Null, 0.01f);
        for (int i = 0; i < 4; i++) range.Frame();
        // The one entity that remains in addition is the hit, so it is subtracted.
        Assert.Equal((before, 1), (range.entities - 1, range.hits.Length));
    });

    [Theory]
    [InlineData(UnitData.Animation.ATTACK_2, true)]
    [InlineData(UnitData.Animation.SKILL_4, true)]
    [InlineData(UnitData.Animation.IDLE, false)]
    public void A_beam_stays_while_its_unit_attacks(UnitData.Animation animation, bool stays) => TestEngine.Run(() =>
    {
        using ShotRange range = Range(Beam(lightSpeed: 200));
        range.world.Add(range.emitter, new Unit.Animator { animation = UnitData.Animation.ATTACK });
        range.Fire();
        range.Until(() => Sparks(range) != Entity.Null);
        // The beam has a duration of 0.75 but must still be there after these frames, because the
        // animation of its unit counts as an attack.
        for (int i = 0; i < 20; i++) range.Frame();
        Assert.False(range.world.IsEnabled<LaserSystem.LaserFadeOut>(range.shot));
        range.world.Get<Unit.Animator>(range.emitter).animation = animation;
        range.Frame();
        Assert.Equal(!stays, range.world.IsEnabled<LaserSystem.LaserFadeOut>(range.shot));
    });

    [Fact]
    public void A_beam_whose_target_is_destroyed_fades_out() => TestEngine.Run(() =>
    {
        using ShotRange range = Range(Beam(lightSpeed: 200, fadeOutAnimaTime: 0.5f));
        range.Fire();
        range.Until(() => Sparks(range) != Entity.Null);
        range.world.Destroy(range.target);
        range.Frame();
        int fading = range.Until(() => range.world.IsEnabled<LaserSystem.LaserFadeOut>(range.shot));
        // Eight frames for a fadeOutAnimaTime of 0.5 mean 1/16 second per frame. The 0.2 seconds
        // of fadeTime then need 3.2 frames, rounded up to four, which gives the 12 below.
        Assert.Equal(fading + 8, range.Until(() => Sparks(range) == Entity.Null));
        // With useFadeOutAnima the line keeps its full length while it fades.
        Assert.Equal("0 2.48 7.43 9.9", Line(range));
        Assert.Equal(fading + 12 + 1, range.Until(() => range.shot == Entity.Null)); // the beam ends at least 0.2 seconds after its sparks
    });

    /// <summary>
    /// At speed 5 the beam needs about 2 seconds for its 9.9, so it is caught while it grows. At
    /// 200 it arrives after about 0.05 seconds.
    /// </summary>
    [Theory]
    [InlineData(5f, "coming")]
    [InlineData(200f, "staying")]
    [InlineData(200f, "going")]
    [InlineData(200f, "staying", true)]
    public void A_beam_ends_when_its_attack_is_unloaded_or_stopped(
        float lightSpeed, string stage, bool isStopped = false) => TestEngine.Run(() =>
    {
        using ShotRange range = Range(Beam(lightSpeed));
        int before = range.entities;
        range.Fire();
        // Reads as: the instance exists, and either the stage is "coming", or there are sparks and
        // the beam is "staying" or already fading out.
        range.Until(() => range.instance != null && (stage == "coming"
            || Sparks(range) != Entity.Null && (stage == "staying" || range.world.IsEnabled<LaserSystem.LaserFadeOut>(range.shot))));
        if (isStopped) range.Stop();
        else range.Forget();
        for (int i = 0; i < 8; i++) range.Frame();
        // Hits are entities too. They are taken off because a beam stopped after its arrival has
        // already caused one, while a growing beam has not.
        Assert.Equal(before, range.entities - range.hits.Length);
    });

    [Fact]
    public void A_beam_without_speed_is_visible_but_hits_nothing() => TestEngine.Run(() =>
    {
        using ShotRange range = Range(Beam(lightSpeed: 0));
        range.Fire();
        for (int i = 0; i < 30; i++) range.Frame();
        Assert.Equal(("0 2.48 7.43 9.9", 0), (Line(range), range.hits.Length));
        range.Fire(); // the next beam replaces the first one
        for (int i = 0; i < 4; i++) range.Frame();
        Assert.Equal(1, range.world.Query().All<LaserSystem.Laser>().Build().Count);
    });
}
