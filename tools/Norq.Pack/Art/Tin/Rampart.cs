using Engine;
using Animation = Norq.UnitData.Animation;

namespace Norq.Pack.Tin;

/// <summary>
/// A section of a wall with battlements. It has banners in its team's colour, faces along z, and collapses when it is destroyed.
/// </summary>
static class Rampart
{
    static readonly Color32 s_cloth = new(255, 255, 255, 0), s_stone = new(121, 130, 138, 255), s_edge = new(158, 164, 168, 255);

    public static (Figure, UnitData, float radius) Make()
    {
        var figure = new Figure("Rampart");
        figure.AddBone("Root", "", default);
        figure.AddBone("Top", "Root", new(0, 0.62f, 0));
        figure.Box("Root", default, new(1.04f, 0.62f, 0.6f), s_stone, top: 0.96f);
        figure.Box("Top", default, new(1.04f, 0.12f, 0.7f), s_edge, ends: Ends.Top | Ends.Bottom);
        foreach (int side in (int[])[-1, 1]) figure.Box("Top", new(0.3f * side, 0.12f, 0), new(0.34f, 0.24f, 0.62f), s_stone);
        foreach (int side in (int[])[-1, 1]) figure.Box("Root", new(0, 0.14f, 0.3f * side), new(0.4f, 0.48f, 0.04f), s_cloth);

        figure.AddClip(Animation.IDLE, 0.1f, static (_, _) => default);
        figure.AddClip(Animation.DIE, 0.9f, static (bone, t) => bone == "Top"
            ? new Pose(new(110 * t * t, 0, 20 * t), new(0, -0.5f * t * t, 0.7f * t))
            : new Pose(new(-14 * t, 0, 0), new(0, -0.45f * t * t, 0)));
        return (figure, new UnitData
        {
            scale = 2, maxSpeed = 0.01f, // not 0, because units that can't walk cause a warning
            hitPoint = new UnitHitPointData
            {
                points = [new() { bonePath = "Root", inverseBoneMatrix = Matrix4x4.Translate(new(0, 0.4f, 0.3f)) }],
                buffHeights = [0.05f, 0.5f, 1],
            },
        }, radius: 1);
    }
}
