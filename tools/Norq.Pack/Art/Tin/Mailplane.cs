using System;
using Engine;
using Animation = Norq.UnitData.Animation;

namespace Norq.Pack.Tin;

/// <summary>A mail plane with two pairs of paper wings and a teal body. It faces along z. Before scaling, it is 1.5 units wide.</summary>
static class Mailplane
{
    // Opaque, because vertices with alpha 0 would get the colour of the unit's team, which isn't set for an aircraft.
    static readonly Color32 s_teal = new(47, 166, 160, 255), s_paper = new(246, 240, 228, 255), s_coral = new(228, 103, 74, 255);
    static readonly Color32 s_dark = new(40, 48, 58, 255), s_wood = new(139, 101, 68, 255);

    public static (Figure, UnitData, float radius) Make()
    {
        var figure = new Figure("Mailplane");
        figure.AddBone("Root", "", default);
        figure.AddBone("Propeller", "Root", new(0, 0, 0.47f));

        figure.Round("Root", 8, new(0, 0, 0.4f), new(0.26f, 0.95f, 0.26f), s_teal, top: 0.35f, turn: new(-90, 0, 0), ends: Ends.Bottom);
        figure.Round("Root", 8, new(0, 0, 0.4f), new(0.22f, 0.06f, 0.22f), s_dark, top: 0.7f, turn: new(90, 0, 0));
        figure.Box("Root", new(0, 0.05f, -0.08f), new(0.13f, 0.16f, 0.2f), s_dark, top: 0.7f);
        foreach (float height in (float[])[-0.14f, 0.2f])
        {
            figure.Box("Root", new(0, height, 0.14f), new(1.5f, 0.03f, 0.3f), s_paper, ends: Ends.Top | Ends.Bottom);
            foreach (int side in (int[])[-1, 1])
                figure.Box("Root", new(0.63f * side, height - 0.004f, 0.14f), new(0.13f, 0.038f, 0.305f), s_coral,
                    ends: Ends.Top | Ends.Bottom);
        }
        foreach (int side in (int[])[-1, 1])
        {
            figure.Box("Root", new(0.48f * side, -0.14f, 0.2f), new(0.025f, 0.35f, 0.03f), s_wood, ends: Ends.None);
            figure.Box("Root", new(0.48f * side, -0.14f, 0.06f), new(0.025f, 0.35f, 0.03f), s_wood, ends: Ends.None);
            figure.Round("Root", 6, new(0.14f * side, -0.28f, 0.2f), new(0.13f, 0.04f, 0.13f), s_dark,
                turn: new(0, 0, -90), ends: Ends.Top | Ends.Bottom);
        }
        figure.Box("Root", new(0, 0.02f, -0.48f), new(0.55f, 0.025f, 0.17f), s_paper, ends: Ends.Top | Ends.Bottom);
        figure.Box("Root", new(0, 0.02f, -0.5f), new(0.025f, 0.24f, 0.18f), s_coral, top: 0.7f);
        figure.Box("Propeller", new(0, -0.26f, 0), new(0.06f, 0.52f, 0.02f), s_wood, ends: Ends.Top | Ends.Bottom);

        figure.AddClip(Animation.IDLE, 0.1f, static (_, _) => default);
        figure.AddClip(Animation.RUN, 0.5f, static (bone, t) => bone == "Propeller"
            ? new Pose(0, 0, 360 * t)
            : new Pose(0, 0, 4 * MathF.Sin(t * MathF.Tau)));
        // When there are many units, a simple figure can replace the plane. The small radius makes that figure hardly visible in the air.
        return (figure, new UnitData { scale = 4.5f }, radius: 0.1f);
    }
}
