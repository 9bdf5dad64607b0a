using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>What all units of one kind share: their data and what jobs know of it, made with the first of them.</summary>
public struct UnitResources
{
    /// <summary>It owns the blobs.</summary>
    public Handle<AssetLabel> label;
    public UnitData? data;
    public Blob<UnitBehaviourBlob> behaviour;
    public Blob<UnitAnimatorBlob> animator;
    public Blob<UnitEffectBlob> effect;
    public Blob<UnitHitPointCollectionBlob> hitPoint;

    public static UnitResources Create(World world, UnitData? data)
    {
        if (data == null) data = null; // a destroyed one is none
        var assets = world.System<AssetHandleSystem>();
        if (!assets.TryGetLabel(data, out Handle<AssetLabel> label)) label = Bake(world, assets, data);
        var resources = new UnitResources { label = label, data = data };
        assets.TryGetBlobAssetReference(label, out resources.behaviour);
        assets.TryGetBlobAssetReference(label, out resources.animator);
        assets.TryGetBlobAssetReference(label, out resources.effect);
        assets.TryGetBlobAssetReference(label, out resources.hitPoint);
        return resources;
    }

    /// <summary>What a member of that leader carries.</summary>
    /// <param name="leader">The null entity for a unit without one.</param>
    public readonly Unit GetUnitData(Entity leader) => new(leader, label, behaviour, animator, effect, hitPoint);

    /// <summary>The label comes last, so that an error leaves none without blobs.</summary>
    static Handle<AssetLabel> Bake(World world, AssetHandleSystem assets, UnitData? data)
    {
        UnitAnimatorBlob animator = UnitAnimatorBlob.Create(data);
        UnitBehaviourBlob behaviour = UnitBehaviourBlob.Create(data, animator);
        UnitEffectBlob effect = UnitEffectBlob.Create(world, data);
        UnitHitPointCollectionBlob hitPoint = UnitHitPointCollectionBlob.Create(data);

        Handle<AssetLabel> label = assets.CreateLabel(data);
        assets.SetAssetReference(label, data);
        assets.SetAssetReference(label, data?.animation);
        assets.SetAssetReference(label, data?.audio);
        assets.SetBlobAssetReference(label, new Blob<UnitAnimatorBlob>(animator));
        assets.SetBlobAssetReference(label, new Blob<UnitBehaviourBlob>(behaviour));
        assets.SetBlobAssetReference(label, new Blob<UnitEffectBlob>(effect));
        assets.SetBlobAssetReference(label, new Blob<UnitHitPointCollectionBlob>(hitPoint));
        return label;
    }
}
