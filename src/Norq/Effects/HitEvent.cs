using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A hit on a unit. <see cref="attack"/> is the damage; if it is negative, the hit heals the unit.</summary>
public struct HitEvent : IComponent
{
    public Entity emitter, receiver;
    public Vector3 translation;
    public UnitData.Animation animation;
    public float attack;
    public bool sputtering;
    public Handle<AssetLabel> label;
}
