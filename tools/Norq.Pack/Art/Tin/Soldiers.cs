/*
 * Builds three tin soldiers from simple shapes on named bones and gives each its clips and unit
 * settings. Swordsman, Archer and Drummer each start with Body, attach equipment to its bones, add
 * clips and return the figure with settings from Data. A clip maps a bone's name and a time t,
 * which runs from 0 to 1 over the clip, to that bone's pose. Bone names therefore tie the code
 * together: Body creates them, the pose functions switch on them, and Data spells them out as
 * paths. Townsfolk shares Body, Breathe, Fall and Data.
 */
using System;
using Engine;
using Animation = Norq.UnitData.Animation;

namespace Norq.Pack.Tin;

/// <summary>
/// Makes the tin soldiers. All kinds have the same body, but their own equipment and attacks.
/// They face along z, and are about one unit high before scaling.
/// </summary>
static class Soldiers
{
    /// <summary>
    /// The cloth colour has alpha 0, unlike the others. Rampart paints its team-coloured banners
    /// with the same value, so the alpha isn't plain transparency and must stay as it is.
    /// </summary>
    static readonly Color32 s_cloth = new(255, 255, 255, 0), s_skin = new(233, 200, 170, 255);
    static readonly Color32 s_dark = new(40, 48, 58, 255), s_tin = new(196, 202, 210, 255);
    static readonly Color32 s_wood = new(139, 101, 68, 255), s_cream = new(240, 232, 214, 255), s_brass = new(214, 172, 92, 255);

    /// <summary>
    /// The stand is 0.42 wide, so at Data's scale of 2.1 it reaches about 0.44 from the centre,
    /// just within this radius.
    /// </summary>
    const float RADIUS = 0.5f;

    public static (Figure, UnitData, float radius) Swordsman()
    {
        Figure figure = Body("Swordsman");
        Hat(figure, height: 0.2f);
        figure.Box("HandRight", new(0, 0, 0.03f), new(0.05f, 0.46f, 0.025f), s_tin, top: 0.4f, ends: Ends.None);
        figure.Box("HandRight", new(0, 0.03f, 0.03f), new(0.13f, 0.025f, 0.05f), s_brass);
        figure.Box("HandLeft", new(-0.05f, -0.16f, 0.03f), new(0.04f, 0.36f, 0.28f), s_cloth);
        figure.Box("HandLeft", new(-0.065f, -0.03f, 0.03f), new(0.03f, 0.1f, 0.1f), s_brass);
        AddCommonClips(figure, (bone, _) => Guard(bone));
        figure.AddClip(Animation.ATTACK, 0.6f, static (bone, t) => Slash(bone, t, side: 0));
        figure.AddClip(Animation.ATTACK_2, 0.6f, static (bone, t) => Slash(bone, t, side: 50));
        figure.AddClip(Animation.ATTACK_IDLE, 1, static (bone, t) => Breathe(Guard(bone), bone, t));
        return (figure, Data(), RADIUS);
    }

    public static (Figure, UnitData, float radius) Archer()
    {
        Figure figure = Body("Archer");
        figure.Box("Head", new(0, 0.09f, -0.01f), new(0.23f, 0.24f, 0.24f), s_cloth, top: 0.2f);
        figure.Box("Body", new(0.06f, 0.08f, -0.12f), new(0.1f, 0.32f, 0.08f), s_wood, turn: new(0, 0, -20), ends: Ends.None);
        figure.Box("Body", new(0.17f, 0.37f, -0.12f), new(0.08f, 0.08f, 0.06f), s_cream, turn: new(0, 0, -20));
        // The bow's two limbs start at the same point. Because 205 is 180 + 25, the second mirrors
        // the first downwards. Their tips end near y = ±0.31 and z = -0.08, where the string, 0.6
        // long, joins them. Changing a limb's length or angle means moving the string too.
        figure.Box("HandLeft", new(0, 0, 0.06f), new(0.03f, 0.34f, 0.045f), s_wood, top: 0.5f, turn: new(-25, 0, 0));
        figure.Box("HandLeft", new(0, 0, 0.06f), new(0.03f, 0.34f, 0.045f), s_wood, top: 0.5f, turn: new(205, 0, 0));
        figure.Box("HandLeft", new(0, -0.3f, -0.08f), new(0.008f, 0.6f, 0.008f), s_cream, ends: Ends.None);
        AddCommonClips(figure, static (bone, _) => Carry(bone));
        figure.AddClip(Animation.ATTACK, 0.9f, static (bone, t) => Shoot(bone, t, pitch: 0));
        figure.AddClip(Animation.ATTACK_UP, 0.9f, static (bone, t) => Shoot(bone, t, pitch: -45));
        figure.AddClip(Animation.ATTACK_DOWN, 0.9f, static (bone, t) => Shoot(bone, t, pitch: 45));
        // The fixed time 0.15 gives a string drawn by a third, so only Breathe moves the waiting
        // archer.
        figure.AddClip(Animation.ATTACK_IDLE, 1, static (bone, t) => Breathe(Shoot(bone, 0.15f, pitch: 0), bone, t));
        return (figure, Data(), RADIUS);
    }

    public static (Figure, UnitData, float radius) Drummer()
    {
        Figure figure = Body("Drummer");
        Hat(figure, height: 0.3f);
        figure.Round("Body", 8, new(0, -0.06f, 0.2f), new(0.27f, 0.03f, 0.27f), s_brass);
        figure.Round("Body", 8, new(0, -0.03f, 0.2f), new(0.25f, 0.16f, 0.25f), s_cloth, ends: Ends.None);
        figure.Round("Body", 8, new(0, 0.13f, 0.2f), new(0.27f, 0.03f, 0.27f), s_cream);
        foreach (string hand in (string[])["HandLeft", "HandRight"])
            figure.Box(hand, default, new(0.025f, 0.22f, 0.025f), s_wood, turn: new(80, 0, 0));
        // Drum needs a whole number of beats per clip, so that both arms are back at rest when it
        // ends. Attack and skill play at the same pace, 0.2 per beat (0.8 / 4 and 1.6 / 8).
        AddCommonClips(figure, static (bone, t) => Drum(bone, t * 2, 12));
        figure.AddClip(Animation.ATTACK, 0.8f, static (bone, t) => Drum(bone, t * 4, 35));
        figure.AddClip(Animation.SKILL, 1.6f, static (bone, t) => Drum(bone, t * 8, 45));
        return (figure, Data(), RADIUS);
    }

    /// <summary>
    /// Renaming a bone here breaks poses silently, because the pose functions return a fallback for
    /// names they don't know.
    /// </summary>
    internal static Figure Body(string name)
    {
        var figure = new Figure(name);
        figure.AddBone("Root", "", default);
        figure.AddBone("Body", "Root", new(0, 0.4f, 0));
        figure.AddBone("Head", "Body", new(0, 0.38f, 0));
        figure.AddBone("ArmLeft", "Body", new(-0.17f, 0.33f, 0));
        figure.AddBone("ArmRight", "Body", new(0.17f, 0.33f, 0));
        figure.AddBone("HandLeft", "ArmLeft", new(-0.02f, -0.27f, 0.01f));
        figure.AddBone("HandRight", "ArmRight", new(0.02f, -0.27f, 0.01f));
        // The legs hang on Root, not on Body, so they can swing from the hip while Body bobs or
        // leans. Their boxes begin at 0.42 - 0.38 = 0.04, slightly sunk into the stand, which is
        // 0.05 high.
        figure.AddBone("LegLeft", "Root", new(-0.065f, 0.42f, 0));
        figure.AddBone("LegRight", "Root", new(0.065f, 0.42f, 0));

        figure.Round("Root", 6, default, new(0.42f, 0.05f, 0.42f), s_dark, top: 0.9f, ends: Ends.Top | Ends.Bottom);
        foreach (string leg in (string[])["LegLeft", "LegRight"])
            figure.Box(leg, new(0, -0.38f, 0.01f), new(0.11f, 0.36f, 0.13f), s_dark, top: 0.85f, ends: Ends.None);
        // The lower box ends at -0.12 + 0.26 = 0.14, where the upper one begins, and its width
        // shrinks to 0.33 * 0.74 = 0.244 to meet the upper one's 0.24.
        figure.Box("Body", new(0, -0.12f, 0), new(0.33f, 0.26f, 0.25f), s_cloth, top: 0.74f, ends: Ends.None);
        figure.Box("Body", new(0, 0.14f, 0), new(0.24f, 0.24f, 0.17f), s_cloth, top: 1.16f);
        figure.Box("Body", new(0, 0.11f, 0), new(0.26f, 0.05f, 0.2f), s_cream, ends: Ends.None);
        figure.Box("Head", new(0, -0.01f, 0), new(0.18f, 0.18f, 0.17f), s_skin);
        foreach (string arm in (string[])["ArmLeft", "ArmRight"])
        {
            float side = arm == "ArmLeft" ? -1 : 1;
            figure.Box(arm, new(0.005f * side, -0.23f, 0), new(0.07f, 0.26f, 0.085f), s_cloth, top: 1.15f);
            figure.Box(arm, new(0.01f * side, -0.3f, 0), new(0.075f, 0.075f, 0.085f), s_skin, ends: Ends.Bottom);
        }
        return figure;
    }

    /// <summary>Adds a stiff hat with a peak and a plume.</summary>
    static void Hat(Figure figure, float height)
    {
        figure.Box("Head", new(0, 0.14f, 0.03f), new(0.21f, 0.025f, 0.27f), s_dark);
        figure.Box("Head", new(0, 0.16f, 0), new(0.2f, height, 0.19f), s_cloth, top: 0.84f);
        // The plume starts 0.04 below the hat's top, whatever the height: for 0.3, at 0.42 under a
        // top at 0.46.
        figure.Box("Head", new(0, 0.12f + height, 0.08f), new(0.035f, 0.13f, 0.035f), s_cream, top: 1.7f);
    }

    /// <summary>
    /// Adds clips for standing, looking around, running and dying. "hold" is the pose in which the soldier carries its equipment.
    /// </summary>
    static void AddCommonClips(Figure figure, Motion hold)
    {
        figure.Rest = hold;
        figure.AddClip(Animation.IDLE, 2, (bone, t) => Breathe(hold(bone, t), bone, t));
        // Only the head departs from the hold, and the sine brings it back to the front at both
        // ends. The hold still gets t, so the drummer goes on drumming.
        figure.AddClip(Animation.IDLE_2, 2, (bone, t) => bone == "Head" ? new Pose(0, 40 * MathF.Sin(t * MathF.Tau)) : hold(bone, t));
        figure.AddClip(Animation.RUN, 0.6f, (bone, t) => Run(hold(bone, t), bone, t));
        // Fall ignores the hold: it turns Root alone, which carries all other bones along. The
        // square makes the fall start slowly: 22.5 degrees at half time, 90 at the end.
        figure.AddClip(Animation.DIE, 0.7f, Fall);
    }

    /// <summary>The clip for dying: the figure falls over together with its stand.</summary>
    internal static Pose Fall(string bone, float t) => bone == "Root" ? new Pose(-90 * t * t) : default;

    /// <summary>
    /// Each call creates a new object, so a caller such as Townsfolk.Finish can change its copy
    /// without affecting the soldiers. The bone paths below must match the hierarchy in Body.
    /// </summary>
    internal static UnitData Data() => new()
    {
        scale = 2.1f, maxSpeed = 3, maxTurnSpeed = 540,
        animator = new UnitAnimationData
        {
            weights = [new() { animation = Animation.IDLE, value = 4 }, new() { animation = Animation.IDLE_2, value = 1 }],
        },
        effect = new UnitEffectData(), // without it, buffs don't know the unit's height
        hitPoint = new UnitHitPointData
        {
            points =
            [
                new() { bonePath = "Root/Body", inverseBoneMatrix = Matrix4x4.Translate(new(0, 0.2f, 0.1f)) },
                new() { bonePath = "Root/Body/Head", inverseBoneMatrix = Matrix4x4.Translate(new(0, 0.08f, 0.08f)) },
            ],
            buffHeights = [0.05f, 0.55f, 1.2f],
        },
    };

    /// <summary>
    /// Adds to the arms' turn, so equipment stays in its hold, but replaces the body's move. A pose
    /// that moves "Body" would lose that part here.
    /// </summary>
    internal static Pose Breathe(Pose pose, string bone, float t) => bone switch
    {
        "Body" => pose with { Move = new(0, 0.008f * MathF.Sin(t * MathF.Tau), 0) },
        "ArmLeft" or "ArmRight" => pose with { Turn = pose.Turn + new Vector3(3 * MathF.Sin(t * MathF.Tau), 0, 0) },
        _ => pose,
    };

    static Pose Run(Pose hold, string bone, float t)
    {
        // One sine drives the whole stride. Each arm swings against the leg on its side, on top of
        // its hold, while legs and body ignore the hold. The absolute value lifts the body twice
        // per clip, once for each step.
        float step = MathF.Sin(t * MathF.Tau);
        return bone switch
        {
            "LegLeft" => new Pose(-42 * step),
            "LegRight" => new Pose(42 * step),
            "ArmLeft" => hold with { Turn = hold.Turn + new Vector3(25 * step, 0, 0) },
            "ArmRight" => hold with { Turn = hold.Turn - new Vector3(25 * step, 0, 0) },
            "Body" => new Pose(new(8, 0, 0), new(0, 0.03f * MathF.Abs(step), 0)),
            _ => hold,
        };
    }

    /// <summary>The swordsman's basic pose: shield in front, sword upright.</summary>
    static Pose Guard(string bone) => bone switch
    {
        "ArmLeft" => new Pose(-35, 20),
        "ArmRight" => new Pose(-50),
        "HandRight" => new Pose(60),
        _ => default,
    };

    /// <param name="side">Rotation of the raised arm to the side, in degrees.</param>
    static Pose Slash(string bone, float t, float side)
    {
        // Raises the sword for a third of the time, strikes quickly, and returns to the guard.
        float raised = t < 0.35f ? t / 0.35f : t < 0.5f ? 1 - 2 * (t - 0.35f) / 0.15f : (t - 1) * 2;
        // "raised" goes from 0 to 1, down to -1 and back to 0, so the right arm turns from -50 to
        // -125, then to 25 and back to -50. Both ends equal Guard, which lets the clip join the
        // waiting pose without a jump.
        return bone switch
        {
            "ArmRight" => new Pose(-50 - 75 * raised, 0, side * raised),
            "HandRight" => new Pose(60 - 20 * raised),
            "Body" => new Pose(-8 * raised, 14 * raised),
            "LegLeft" => new Pose(-12 * MathF.Sin(t * MathF.PI)),
            _ => Guard(bone),
        };
    }

    /// <summary>The archer's pose while not fighting: the bow is held upright at the side.</summary>
    static Pose Carry(string bone) => bone switch
    {
        "ArmLeft" => new Pose(-40, -15),
        "HandLeft" => new Pose(40),
        _ => default,
    };

    /// <param name="pitch">Degrees below the horizon.</param>
    static Pose Shoot(string bone, float t, float pitch)
    {
        // The string is fully drawn at 0.45, held until 0.6 and then let go at once. In a clip of
        // length 0.9 that is at 0.54, close to the release at 0.5 in WeaponSounds.MakeBow, so keep
        // the two in step.
        float drawn = t < 0.6f ? Math.Min(t / 0.45f, 1) : 0;
        // The arms hang on the body, so its 0.3 and their 0.7 of the pitch add up to the whole.
        // The left arm's -25 likewise undoes the body's sideways turn, and the hand's 90 undoes
        // the raised arm, keeping the bow upright in a level shot.
        return bone switch
        {
            "Body" => new Pose(pitch * 0.3f, 25),
            "Head" => new Pose(pitch * 0.3f, -25),
            "ArmLeft" => new Pose(-90 + pitch * 0.7f, -25),
            "HandLeft" => new Pose(90),
            "ArmRight" => new Pose(new(-90 + pitch * 0.7f, -35, 0), new(0, 0, -0.15f * drawn)),
            _ => default,
        };
    }

    /// <param name="beats">Number of beats since the clip began. In each beat, one stick strikes after the other.</param>
    static Pose Drum(string bone, float beats, float height)
    {
        // The first half of a beat lifts the left arm, the second half the right. With height 35,
        // a quarter beat puts the left at -75 while Math.Max keeps the right at -40.
        float beat = MathF.Sin(beats * MathF.Tau);
        return bone switch
        {
            "ArmLeft" => new Pose(-40 - height * Math.Max(beat, 0), 25),
            "ArmRight" => new Pose(-40 - height * Math.Max(-beat, 0), -25),
            "HandLeft" or "HandRight" => new Pose(15),
            _ => default,
        };
    }
}
