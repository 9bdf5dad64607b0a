using Engine;
using Norq.TerrainEditor;
using Xunit;

namespace Norq.Tests.Terrain;

/// <summary>Components of objects that are placed on a map.</summary>
public class PlacedObjectTests
{
    [Fact]
    public void Only_the_objects_of_one_level_of_detail_are_active() => TestEngine.Run(() =>
    {
        SceneObject near = new("near"), far = new("far"), thing = new("thing");
        thing.SetActive(false);
        var levels = thing.AddComponent<TerrainLevelOfDetails>();
        levels.nodes = [new() { renderers = [near, null] }, new() { renderers = [far] }];
        thing.SetActive(true);
        Assert.Equal((true, false), (near.activeSelf, far.activeSelf));
        levels.SetLevel(1);
        Assert.Equal((false, true), (near.activeSelf, far.activeSelf));
        levels.SetLevel(2);
        Assert.Equal((false, false), (near.activeSelf, far.activeSelf));
        TerrainLevelOfDetails.Reset(thing);
        TerrainLevelOfDetails.Reset(near);
        Assert.Equal((true, false), (near.activeSelf, far.activeSelf));
    });

    [Fact]
    public void A_gun_attacks_at_the_requested_speed() => TestEngine.Run(() =>
    {
        static AnimatorParameter Trigger(string name) => new() { name = name, kind = AnimatorParameterKind.Trigger };
        // The state "fast" can be reached only by an attack at double speed.
        var machine = new RuntimeAnimatorController
        {
            parameters = [Trigger("Idle"), Trigger("Die"), Trigger("Attack"), new() { name = "AttackSpeed", value = 1 }],
            layers =
            [
                new()
                {
                    states =
                    [
                        new() { name = "wait", transitions = [new() { to = "fast", conditions =
                        [
                            new() { parameter = "Attack" },
                            new() { parameter = "AttackSpeed", comparison = AnimatorComparison.Equals, value = 2 },
                        ] }] },
                        new()
                        {
                            name = "fast", speedParameter = "AttackSpeed", clip = new AnimationClip { name = "GunAttack", length = 1.25f },
                        },
                        new() { name = "dead" },
                    ],
                    fromAny = [new() { to = "dead", conditions = [new() { parameter = "Die" }] }],
                },
            ],
        };
        SceneObject thing = new("gun"), smoke = new("smoke");
        thing.SetActive(false);
        var gun = thing.AddComponent<TerrainTowerGun>();
        (gun.animator, gun.deathEffect, gun.rotationRoot) = (thing.AddComponent<Animator>(), smoke, thing);
        gun.animator.runtimeAnimatorController = machine;
        thing.SetActive(true);
        Assert.False(smoke.activeSelf);

        gun.Attack(0);
        TestEngine.Frame(0.125f);
        Assert.False(gun.animator.GetCurrentAnimatorStateInfo(0).IsName("fast"));
        gun.Attack(0.625f);
        TestEngine.Frame(0.125f);
        Assert.True(gun.animator.GetCurrentAnimatorStateInfo(0).IsName("fast"));
        TestEngine.Frame(0.125f);
        Assert.Equal(0.2f, gun.animator.GetCurrentAnimatorStateInfo(0).normalizedTime);
        gun.Death();
        TestEngine.Frame(0.125f);
        Assert.True(gun.animator.GetCurrentAnimatorStateInfo(0).IsName("dead") && smoke.activeSelf);
        gun.Reset();
        gun.SetForward(Vector3.right);
        Assert.False(smoke.activeSelf);
        Assert.Equal(1, thing.transform.forward.x, 1e-5f);
    });

    /// <summary>Shots must be animated even if the gun fires again before its animator has returned to the idle state.</summary>
    [Theory]
    [InlineData(0.75f, 0.25f)]
    [InlineData(-1, 0)]
    [InlineData(-1, 0, 1)] // the animator also leaves its state "shot" when the clip ends, not only on the trigger "Idle"
    public void Most_shots_of_a_fast_gun_are_animated(float exitTime, float duration, float end = 99) => TestEngine.Run(() =>
    {
        SceneObject thing = new("gun");
        var gun = thing.AddComponent<TerrainTowerGun>();
        gun.animator = thing.AddComponent<Animator>();
        gun.animator.runtimeAnimatorController = new RuntimeAnimatorController
        {
            parameters =
            [
                new() { name = "Idle", kind = AnimatorParameterKind.Trigger }, new() { name = "Attack", kind = AnimatorParameterKind.Trigger },
            ],
            layers =
            [
                new()
                {
                    states =
                    [
                        new() { name = "rest", transitions = [new() { to = "shot", duration = duration, conditions = [new() { parameter = "Attack" }] }] },
                        new()
                        {
                            name = "shot", clip = new AnimationClip { length = 0.5f },
                            transitions =
                            [
                                new() { to = "rest", exitTime = end },
                                new() { to = "rest", exitTime = exitTime, duration = duration, conditions = [new() { parameter = "Idle" }] },
                            ],
                        },
                    ],
                },
            ],
        };
        int shots = 0;
        bool wasAnimated = false;
        gun.Alive();
        for (int i = 0; i < 20 * 17; i++)
        {
            if (i % 17 == 0) gun.Attack(0.5f);
            if (i % 17 == 15) gun.Alive();
            TestEngine.Frame(1 / 30f);
            bool isAnimated = gun.animator.GetCurrentAnimatorStateInfo(0) is { normalizedTime: > 0.3f } shot && shot.IsName("shot");
            if (isAnimated && !wasAnimated) shots++;
            wasAnimated = isAnimated;
        }
        Assert.InRange(shots, 16, 20);
    });

    /// <summary>An animator keeps triggers that it hasn't used. Such an old trigger mustn't make a hidden object visible again.</summary>
    [Theory]
    [InlineData("gun", "Idle", "Die")]
    [InlineData("placeholder", "Idle", "Die")]
    [InlineData("wall", "idle", "fadeOut")]
    [InlineData("beam", "normal", "fadeout")]
    public void Objects_that_were_told_to_disappear_stay_hidden(string kind, string showTrigger, string hideTrigger) => TestEngine.Run(() =>
    {
        SceneObject thing = new(kind);
        Animator animator = thing.AddComponent<Animator>();
        animator.runtimeAnimatorController = new RuntimeAnimatorController
        {
            parameters =
            [
                new() { name = showTrigger, kind = AnimatorParameterKind.Trigger },
                new() { name = hideTrigger, kind = AnimatorParameterKind.Trigger },
            ],
            layers =
            [
                new()
                {
                    states =
                    [
                        new() { name = "here", transitions = [new() { to = "away", conditions = [new() { parameter = hideTrigger }] }] },
                        new() { name = "away", transitions = [new() { to = "here", conditions = [new() { parameter = showTrigger }] }] },
                    ],
                },
            ],
        };
        (System.Action show, System.Action hide) = kind switch
        {
            "gun" => Gun(thing.AddComponent<TerrainTowerGun>()),
            "placeholder" => Body(thing.AddComponent<TerrainPlaceholder>()),
            "wall" => Wall(thing.AddComponent<TerrainWonderWall>()),
            _ => Beam(thing.AddComponent<UnitEffectLaser>()),
        };
        show();
        TestEngine.Frame();
        hide();
        for (int i = 0; i < 2; i++)
        {
            TestEngine.Frame();
            Assert.True(animator.GetCurrentAnimatorStateInfo(0).IsName("away"));
        }

        (System.Action, System.Action) Gun(TerrainTowerGun gun)
        {
            gun.animator = animator;
            return (gun.Alive, gun.Death);
        }

        static (System.Action, System.Action) Body(TerrainPlaceholder body) => (body.Alive, body.Death);
        static (System.Action, System.Action) Wall(TerrainWonderWall wall) => (wall.Idle, wall.FadeOut);
        static (System.Action, System.Action) Beam(UnitEffectLaser beam) =>
            (static () => { }, () => beam.Modify(1, 1, default, new LaserConfiguration { useFadeOutAnima = true }));
    });

    [Theory]
    [InlineData(-400, 500, 10, 0, "-360 360 0 0")]
    [InlineData(20, -20, -100, 100, "-20 -20 -90 90")]
    public void A_guns_limits_are_stored_in_order(float minY, float maxY, float minX, float maxX, string expected) => TestEngine.Run(() =>
    {
        SceneObject thing = SceneObject.CreateTemplate("gun");
        var gun = thing.AddComponent<TerrainTowerGun>();
        (gun.minRotationYInLocal, gun.maxRotationYInLocal) = (minY, maxY);
        (gun.minRotationXInLocal, gun.maxRotationXInLocal) = (minX, maxX);
        gun = StoredCopy.Of(thing).GetComponent<TerrainTowerGun>()!;
        Assert.Equal(expected, $"{gun.minRotationYInLocal} {gun.maxRotationYInLocal} {gun.minRotationXInLocal} {gun.maxRotationXInLocal}");
    });

    [Fact]
    public void A_towers_ring_is_hidden_at_first_and_can_be_coloured_while_it_is_visible() => TestEngine.Run(() =>
    {
        SceneObject thing = new("tower"), ring = new("ring", typeof(TileCircle));
        thing.SetActive(false);
        TileCircle circle = ring.GetComponent<TileCircle>()!;
        (circle.radius, circle.perLen, circle.template) = (1, 1, new SceneObject("tile", typeof(SpriteRenderer)));
        var tower = thing.AddComponent<TerrainWonderBuffTower>();
        tower.ctrlroot = ring;
        thing.SetActive(true);
        SpriteRenderer[] tiles = ring.GetComponentsInChildren<SpriteRenderer>(true);
        Assert.Equal((7, false), (tiles.Length, ring.activeSelf));
        tower.ChangeColor(Color.red);
        Assert.All(tiles, static tile => Assert.Equal(Color.white, tile.color));
        ring.SetActive(true);
        tower.ChangeColor(Color.red);
        Assert.All(tiles, static tile => Assert.Equal(Color.red, tile.color));
    });
}
