using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Tin figures that shoot. The guns differ only in what they send out; all of it is named after them.</summary>
static class Weapons
{
    public static IEnumerable<(string name, Object asset)> Make(SourceSet sources)
    {
        var shield = (SceneObject)sources["weapons/ShieldHit"];
        var channel = (AudioMixerGroup)sources["sounds/Effects"];
        (string name, string figure, string shot, string hit)[] weapons =
        [
            ("Gun", "Cannon", "Shots", "Tin"),
            ("Lamp", "Cannon", "Beam", "Hiss"),
            ("Rockets", "Cannon", "Rockets", "Burst"),
            ("Firefly", "Cannon", "Firefly", "Chime"),
            ("Bow", "Archer", "Bow", "Stick"),
        ];
        foreach ((string name, string figure, string shot, string hit) in weapons)
        {
            SceneObject? Template(string part) =>
                sources.Has($"weapons/{name}{part}") ? (SceneObject)sources[$"weapons/{name}{part}"] : null;
            AudioClip Clip(string clip) => (AudioClip)sources["weapons/sounds/" + clip];
            UnitData data = Object.Instantiate((UnitData)sources["units/" + figure])!;
            data.name = name;
            var attack = new AttackEffectCombination
            {
                source = Template("Source"), trajectory = Template("Shot"), hit = Template("Hit"), shieldHit = shield,
            };
            data.effect = new UnitEffectData { atkEffects = [new AttackEffectCollection { combinations = [attack] }] };
            data.audio = new UnitAudioData
            {
                items = [new() { animation = UnitData.Animation.ATTACK, clip = Clip(shot), hit = Clip(hit), channel = channel }],
            };
            yield return (name, data);
        }
    }
}
