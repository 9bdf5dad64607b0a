using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>What all units of one kind share.</summary>
public struct UnitResources
{
    public Handle<AssetLabel> label;
    public UnitData? data;
    public Blob<UnitBehaviourBlob> behaviour;
    public Blob<UnitAnimatorBlob> animator;
    public Blob<UnitEffectBlob> effect;
    public Blob<UnitHitPointCollectionBlob> hitPoint;

    public static UnitResources Create(World world, UnitData? data) => new() { data = data };

    /// <param name="leader">The null entity for a unit without one.</param>
    public readonly Unit GetUnitData(Entity leader) => new(leader, label, behaviour, animator, effect, hitPoint);
}
