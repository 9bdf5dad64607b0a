using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Makes tin figures with different weapons. The templates of a weapon's effects are named after it, such as "GunShot".</summary>
static class Weapons
{
    static readonly (string name, string figure, string shot, string hit)[] s_weapons =
    [
        ("Gun", "Cannon", "Shots", "Tin"),
        ("Lamp", "Cannon", "Beam", "Hiss"),
        ("Rockets", "Cannon", "Rockets", "Burst"),
        ("Firefly", "Cannon", "Firefly", "Chime"),
        ("Bow", "Archer", "Bow", "Stick"),
    ];

    /// <summary>
    /// Makes the tin figures, but not their effects. Called before the JSON assets are built, because some of them refer to the figures.
    /// </summary>
    public static IEnumerable<(string name, Object asset)> Make(SourceSet sources)
    {
        foreach ((string name, string figure, _, _) in s_weapons)
        {
            UnitData data = Object.Instantiate((UnitData)sources["units/" + figure])!;
            data.name = name;
            yield return (name, data);
        }
    }

    /// <summary>
    /// Adds effects and sounds to the figures. Called after the JSON assets were built, because the effects are among them.
    /// </summary>
    public static void Arm(SourceSet sources)
    {
        var shield = (SceneObject)sources["weapons/ShieldHit"];
        var channel = (AudioMixerGroup)sources["sounds/Effects"];
        foreach ((string name, _, string shot, string hit) in s_weapons)
        {
            SceneObject? Template(string part) =>
                sources.Has($"weapons/{name}{part}") ? (SceneObject)sources[$"weapons/{name}{part}"] : null;
            AudioClip Clip(string clip) => (AudioClip)sources["weapons/sounds/" + clip];
            var data = (UnitData)sources["weapons/" + name];
            var attack = new AttackEffectCombination
            {
                source = Template("Source"), trajectory = Template("Shot"), hit = Template("Hit"), shieldHit = shield,
            };
            data.effect = new UnitEffectData { atkEffects = [new AttackEffectCollection { combinations = [attack] }] };
            data.audio = new UnitAudioData
            {
                items = [new() { animation = UnitData.Animation.ATTACK, clip = Clip(shot), hit = Clip(hit), channel = channel }],
            };
        }
    }
}
