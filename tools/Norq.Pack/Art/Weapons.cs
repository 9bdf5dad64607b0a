using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Guns on the cannon's wheels, which differ in what they send out. Each is heard and seen by what is named after it.</summary>
static class Weapons
{
    public static IEnumerable<(string name, Object asset)> Make(SourceSet sources)
    {
        var shield = (SceneObject)sources["weapons/ShieldHit"];
        foreach ((string name, string shot, string hit) in (IEnumerable<(string, string, string)>)[("Gun", "Shots", "Tin"), ("Lamp", "Beam", "Hiss"), ("Rockets", "Rockets", "Burst"), ("Firefly", "Firefly", "Chime")])
        {
            SceneObject Template(string part) => (SceneObject)sources[$"weapons/{name}{part}"];
            AudioClip Clip(string clip) => (AudioClip)sources["weapons/sounds/" + clip];
            UnitData data = Object.Instantiate((UnitData)sources["units/Cannon"])!;
            data.name = name;
            data.effect = new UnitEffectData { atkEffects = [new AttackEffectCollection { combinations = [new AttackEffectCombination { source = Template("Source"), trajectory = Template("Shot"), hit = Template("Hit"), shieldHit = shield }] }] };
            data.audio = new UnitAudioData { items = [new() { animation = UnitData.Animation.ATTACK, clip = Clip(shot), hit = Clip(hit), channel = (AudioMixerGroup)sources["sounds/Effects"] }] };
            yield return (name, data);
        }
    }
}
