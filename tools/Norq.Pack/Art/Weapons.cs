using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Tin figures that shoot. The guns differ only in what they send out; all of it is named after them.</summary>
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

    /// <summary>Still without arms, which are written assets, as is what names these figures: a tower's gun.</summary>
    public static IEnumerable<(string name, Object asset)> Make(SourceSet sources)
    {
        foreach ((string name, string figure, _, _) in s_weapons)
        {
            UnitData data = Object.Instantiate((UnitData)sources["units/" + figure])!;
            data.name = name;
            yield return (name, data);
        }
    }

    /// <summary>Once the sources are built.</summary>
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
