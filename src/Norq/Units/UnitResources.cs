using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>What all units of one kind share in a world: unit data, and blobs for jobs. Created with the first unit.</summary>
public sealed class UnitResources
{
    static readonly UnitData s_noData = new();

    /// <summary>The unit data; an empty instance for units that have none.</summary>
    public readonly UnitData data;
    /// <summary>Asset label of the unit data. When this label is removed, the blobs below are freed.</summary>
    public readonly Handle<AssetLabel> label;
    public readonly Blob<UnitBehaviourBlob> behaviour;
    public readonly Blob<UnitAnimatorBlob> animator;
    public readonly Blob<UnitEffectBlob> effect;
    public readonly Blob<UnitHitPointCollectionBlob> hitPoint;

    /// <summary>The initial <see cref="Unit"/> component of each unit of this kind. It has no leader.</summary>
    internal readonly Unit unit;
    internal readonly World world;
    internal readonly UnitGroupSystem groups;
    readonly AssetHandleSystem _assets;

    public static UnitResources Create(World world, UnitData? data)
    {
        UnitData kind = data != null ? data : s_noData;
        return kind.resources is { } cached && cached.world == world && cached._assets.IsAlive(cached.label)
            ? cached : kind.resources = new UnitResources(world, kind);
    }

    UnitResources(World world, UnitData kind)
    {
        (this.world, data) = (world, kind);
        _assets = world.System<AssetHandleSystem>();
        groups = world.System<UnitGroupSystem>();
        if (!_assets.TryGetLabel(kind, out label)) label = Bake();
        _assets.TryGetBlobAssetReference(label, out behaviour);
        _assets.TryGetBlobAssetReference(label, out animator);
        _assets.TryGetBlobAssetReference(label, out effect);
        _assets.TryGetBlobAssetReference(label, out hitPoint);
        unit = new Unit(Entity.Null, label, behaviour, animator, effect, hitPoint);
    }

    /// <summary>Returns the <see cref="Unit"/> component for a member of the leader's group.</summary>
    /// <param name="leader">The null entity for a unit without a leader.</param>
    public Unit GetUnitData(Entity leader) => unit with { leader = leader };

    /// <summary>Creates the blobs, and last the label that owns them, so that an exception doesn't leave a label without blobs.</summary>
    Handle<AssetLabel> Bake()
    {
        UnitData? authored = data == s_noData ? null : data;
        UnitAnimatorBlob animator = UnitAnimatorBlob.Create(authored);
        UnitBehaviourBlob behaviour = UnitBehaviourBlob.Create(authored, animator);
        UnitEffectBlob effect = UnitEffectBlob.Create(world, authored, animator);
        UnitHitPointCollectionBlob hitPoint = UnitHitPointCollectionBlob.Create(authored);

        Handle<AssetLabel> label = _assets.CreateLabel(data);
        _assets.SetAssetReference(label, data);
        _assets.SetAssetReference(label, data.animation);
        _assets.SetAssetReference(label, data.audio);
        _assets.SetBlobAssetReference(label, new Blob<UnitAnimatorBlob>(animator));
        _assets.SetBlobAssetReference(label, new Blob<UnitBehaviourBlob>(behaviour));
        _assets.SetBlobAssetReference(label, new Blob<UnitEffectBlob>(effect));
        _assets.SetBlobAssetReference(label, new Blob<UnitHitPointCollectionBlob>(hitPoint));
        return label;
    }
}
