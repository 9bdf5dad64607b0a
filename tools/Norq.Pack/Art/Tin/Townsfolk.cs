/*
 * Builds two civilians, a fisher and a baker, on the skeleton and body that Soldiers makes. Each
 * method adds its own clothes and passes the figure to Finish, which adds the clips and adjusts
 * the unit settings for both. Their poses start from the default instead of a hold, so the arms
 * hang down unless a clip moves them.
 */
using System;
using Engine;
using Animation = Norq.UnitData.Animation;

namespace Norq.Pack.Tin;

/// <summary>
/// Makes the island's inhabitants. They have the soldiers' body, but hats and scarves, and slower movements. They can wave.
/// </summary>
static class Townsfolk
{
    static readonly Color32 s_cloth = new(255, 255, 255, 0), s_straw = new(226, 190, 116, 255);
    static readonly Color32 s_cream = new(240, 232, 214, 255), s_wood = new(139, 101, 68, 255);

    /// <summary>A fisher in a straw hat, with a basket.</summary>
    public static (Figure, UnitData, float radius) Fisher()
    {
        Figure figure = Soldiers.Body("Fisher");
        figure.Round("Head", 8, new(0, 0.13f, 0), new(0.44f, 0.025f, 0.44f), s_straw, top: 0.92f, ends: Ends.Top | Ends.Bottom);
        figure.Round("Head", 8, new(0, 0.15f, 0), new(0.22f, 0.1f, 0.22f), s_straw, top: 0.8f);
        // Stroll swings the basket with the left arm. Wave and Punch don't turn that arm.
        figure.Box("HandLeft", new(0, -0.2f, 0.03f), new(0.14f, 0.13f, 0.2f), s_wood, top: 1.25f);
        return Finish(figure);
    }

    /// <summary>A baker in a long skirt, an apron and a headscarf.</summary>
    public static (Figure, UnitData, float radius) Baker()
    {
        Figure figure = Soldiers.Body("Baker");
        // The skirt hangs on Body, so it bobs with each step but doesn't swing with the legs. It
        // starts at 0.4 - 0.35 = 0.05, the top of the stand.
        figure.Round("Body", 8, new(0, -0.35f, 0), new(0.46f, 0.38f, 0.42f), s_cloth, top: 0.5f, ends: Ends.None);
        // Tilted back to lean against the skirt, which narrows towards the waist.
        figure.Box("Body", new(0, -0.3f, 0.13f), new(0.2f, 0.42f, 0.1f), s_cream, top: 0.8f, turn: new(-9, 0, 0));
        figure.Box("Head", new(0, 0.06f, -0.02f), new(0.22f, 0.15f, 0.21f), s_cloth, top: 0.7f);
        return Finish(figure);
    }

    static (Figure, UnitData, float radius) Finish(Figure figure)
    {
        figure.AddClip(Animation.IDLE, 2, static (bone, t) => Soldiers.Breathe(default, bone, t));
        figure.AddClip(Animation.IDLE_2, 2, static (bone, t) => bone == "Head" ? new Pose(0, 40 * MathF.Sin(t * MathF.Tau)) : default);
        figure.AddClip(Animation.RUN, 0.9f, static (bone, t) => Stroll(bone, MathF.Sin(t * MathF.Tau)));
        // Wave's arm is fully up from t = 1/6 to 5/6, swinging 18 degrees to either side of 150.
        // The sine has four periods per clip.
        figure.AddClip(Animation.SKILL, 1.8f, static (bone, t) => Wave(bone, t));
        // Squaring t moves the punch's peak from 0.5 to about 0.71, so the arm reaches out slowly
        // and returns faster. It is at rest at both ends.
        figure.AddClip(Animation.ATTACK, 0.7f, static (bone, t) => Punch(bone, MathF.Sin(t * t * MathF.PI)));
        figure.AddClip(Animation.DIE, 0.7f, Soldiers.Fall);
        UnitData data = Soldiers.Data();
        data.scale = 2;
        data.maxSpeed = 1.5f;
        data.maxTurnSpeed = 260;
        data.terrainClearance = 0.1f; // the quay has planks above the ground
        return (figure, data, radius: 0.5f);
    }

    /// <summary>
    /// Gentler than the soldiers' run: legs swing 26 degrees instead of 42, and arms move against
    /// them.
    /// </summary>
    static Pose Stroll(string bone, float step) => bone switch
    {
        "LegLeft" => new Pose(-26 * step),
        "LegRight" => new Pose(26 * step),
        "ArmLeft" => new Pose(16 * step),
        "ArmRight" => new Pose(-16 * step),
        "Body" => new Pose(new(3, 0, 0), new(0, 0.02f * MathF.Abs(step), 0)),
        _ => default,
    };

    static Pose Punch(string bone, float reach) => bone switch
    {
        "ArmRight" => new Pose(-95 * reach),
        "Body" => new Pose(10 * reach, -22 * reach),
        _ => default,
    };

    /// <summary>Raises the right arm, waves it, and lowers it again.</summary>
    static Pose Wave(string bone, float t) => bone switch
    {
        "ArmRight" => new Pose(0, 0, Math.Min(Math.Min(t, 1 - t) * 6, 1) * (150 + 18 * MathF.Sin(t * 4 * MathF.Tau))),
        "Head" => new Pose(-6),
        _ => default,
    };
}
