/*
 * Builds the cannon from three bones: Root holds the carriage, and Wheels and Barrel_Turret are
 * its children, so they follow its recoil and fall. Make adds the bones, then the shapes, then the
 * clips as functions of bone and time. Army bakes the result and fills in the remaining unit data.
 */
using Engine;
using Animation = Norq.UnitData.Animation;

namespace Norq.Pack.Tin;

/// <summary>A cannon on two wheels, which faces along z. Its barrel aims independently.</summary>
static class Cannon
{
    /// <summary>
    /// Alpha 0 lets the cloth take the team's colour; the other paints are opaque and keep their
    /// own.
    /// </summary>
    static readonly Color32 s_cloth = new(255, 255, 255, 0), s_wood = new(139, 101, 68, 255);
    static readonly Color32 s_dark = new(40, 48, 58, 255), s_bronze = new(196, 150, 84, 255);

    public static (Figure, UnitData, float radius) Make()
    {
        var figure = new Figure("Cannon");
        // A parent must be added before its children, because AddBone looks it up and throws if it
        // is missing.
        figure.AddBone("Root", "", default);
        figure.AddBone("Wheels", "Root", new(0, 0.3f, 0));
        figure.AddBone("Barrel_Turret", "Root", new(0, 0.46f, 0));
        figure.MakeTurret("Barrel_Turret");

        foreach (int side in (int[])[-1, 1])
        {
            // Turns each disc's top outward, to -x or +x. The discs grow thicker as they get
            // narrower (0.07, 0.08, 0.12), so each stands out from the one before.
            Vector3 hub = new(0.28f * side, 0, 0), outward = new(0, 0, -90 * side);
            figure.Round("Wheels", 8, hub, new(0.6f, 0.07f, 0.6f), s_dark, turn: outward, ends: Ends.Top | Ends.Bottom);
            figure.Round("Wheels", 8, hub, new(0.46f, 0.08f, 0.46f), s_wood, turn: outward);
            figure.Round("Wheels", 8, hub, new(0.14f, 0.12f, 0.14f), s_bronze, turn: outward);
            figure.Box("Root", new(0.13f * side, 0.24f, -0.05f), new(0.06f, 0.22f, 0.5f), s_cloth, top: 0.7f);
        }
        figure.Box("Wheels", new(-0.3f, 0, 0), new(0.07f, 0.6f, 0.07f), s_wood, turn: new(0, 0, -90), ends: Ends.None);
        figure.Box("Root", new(0, 0.3f, -0.05f), new(0.14f, 0.78f, 0.13f), s_wood, top: 0.7f, turn: new(-110, 0, 0));
        figure.Round("Barrel_Turret", 8, new(0, 0, -0.3f), new(0.24f, 0.5f, 0.24f), s_bronze, top: 0.82f,
            turn: new(90, 0, 0), ends: Ends.Top | Ends.Bottom);
        figure.Round("Barrel_Turret", 8, new(0, 0, 0.2f), new(0.2f, 0.36f, 0.2f), s_bronze, top: 0.9f, turn: new(90, 0, 0));
        figure.Round("Barrel_Turret", 8, new(0, 0, 0.54f), new(0.24f, 0.06f, 0.24f), s_bronze,
            turn: new(90, 0, 0), ends: Ends.Top | Ends.Bottom);
        // Ends at 0.605, just in front of the muzzle ring's face at 0.6, so the dark bore stays
        // visible.
        figure.Round("Barrel_Turret", 8, new(0, 0, 0.595f), new(0.13f, 0.01f, 0.13f), s_dark, turn: new(90, 0, 0));
        figure.Box("Barrel_Turret", new(0, 0, -0.38f), new(0.08f, 0.1f, 0.08f), s_bronze, turn: new(90, 0, 0));

        figure.AddClip(Animation.IDLE, 0.1f, static (_, _) => default);
        // The wheel looks the same every 45 degrees. It mustn't rotate farther, because blending very different rotations would shrink it.
        figure.AddClip(Animation.RUN, 1, static (bone, t) => bone == "Wheels" ? new Pose(360 * t % 45) : default);
        figure.AddClip(Animation.ATTACK, 1.2f, static (bone, t) =>
        {
            // Rises to 1 in the first tenth of the clip, then falls evenly to 0. At t = 0.55 it is
            // 0.5: the carriage is 0.1 back and the wheels are turned by -20 degrees. Rolling 0.2
            // on a radius of 0.3 takes about 38 degrees, so -40 hardly slips.
            float back = t < 0.1f ? t / 0.1f : 1 - (t - 0.1f) / 0.9f;
            return bone switch
            {
                "Root" => new Pose(default, new(0, 0, -0.2f * back)),
                "Wheels" => new Pose(-40 * back),
                _ => new Pose(-6 * back),
            };
        });
        // Squaring t makes the fall accelerate: 17.5 degrees at half time, 70 at t = 1.
        figure.AddClip(Animation.DIE, 0.8f, static (bone, t) => bone == "Root" ? new Pose(0, 0, 70 * t * t) : default);
        return (figure, new UnitData
        {
            scale = 2.2f, maxSpeed = 2.4f, maxTurnSpeed = 90,
            hitPoint = new UnitHitPointData
            {
                points = [new() { bonePath = "Root", inverseBoneMatrix = Matrix4x4.Translate(new(0, 0.4f, 0)) }],
                buffHeights = [0.05f, 0.45f, 0.8f],
            },
        }, radius: 1.1f);
    }
}
