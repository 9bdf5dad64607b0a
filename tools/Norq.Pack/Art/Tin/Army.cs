/*
 * Bakes each figure with the given shaders, completes its unit data, then yields that data with
 * its animation, clip texture, meshes and materials. Make is an iterator, so figures are built and
 * baked only while a caller enumerates the result.
 */
using System.Collections.Generic;
using Engine;

namespace Norq.Pack.Tin;

/// <summary>Makes the demo game's tin figures.</summary>
public static class Army
{
    /// <param name="shaders">The shaders that draw the figures with their baked clips. Each figure gets a material for each shader.</param>
    public static IEnumerable<(string name, Object asset)> Make(params Shader[] shaders)
    {
        (Figure, UnitData, float)[] figures =
        [
            Soldiers.Swordsman(), Soldiers.Archer(), Soldiers.Drummer(), Cannon.Make(), Rampart.Make(), Peg.Make(),
            Townsfolk.Fisher(), Townsfolk.Baker(), Mailplane.Make(),
        ];
        foreach ((Figure figure, UnitData data, float radius) in figures)
        {
            data.name = figure.Name;
            data.animation = figure.Bake(shaders);
            // Bake must run first, because bounds.w is the radius around the unscaled rest pose.
            // For the cannon, 1.1 / (w * 2.2) gives 0.5 / w.
            data.radiusScale = radius / (data.animation.bounds.w * data.scale);
            yield return (figure.Name, data);
            yield return ("figures/" + figure.Name, data.animation);
            yield return ("clips/" + figure.Name, data.animation.animTexture!);
            yield return ("meshes/" + figure.Name, data.animation.meshes[0]!);
            foreach (Material? material in data.animation.materials) yield return ("materials/" + material!.name, material);
            if (data.animation.meshes.Length > 1) yield return ("meshes/" + figure.Name + "Turret", data.animation.meshes[1]!);
        }
    }
}
