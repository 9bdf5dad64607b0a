using System.Collections.Generic;
using Engine.Entities;
using Norq.Archive;
using Norq.Utils;

namespace Norq;

/// <summary>Shows the effects of buffs on units, and on the members of groups.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class BuffEffectSystem : GameSystem
{
    readonly HandleTable<int, BaseBuffEffectInfo> _infos = new();
    Query _unitGroupMask = null!, _unitMask = null!;

    /// <param name="effectPath">Address of the effect's template in the archive.</param>
    /// <param name="target">A group's leader, or a unit.</param>
    /// <returns>Whether the effect was created. A target can't have the same effect twice.</returns>
    public static bool TryCreate(string? effectPath, Entity target, out Handle handle) =>
        Framework.Get<BuffEffectSystem>().TryCreateBuff(effectPath, target, out handle);
    public static void Remove(Handle handle) => Framework.Get<BuffEffectSystem>().RemoveHandle(handle);
    public static void RemoveAll(Entity target) => Framework.Get<BuffEffectSystem>().RemoveAllHandle(target);

    /// <summary>Returns the invalid handle if no effect was created.</summary>
    public Handle Create(string? effectPath, Entity target)
    {
        TryCreateBuff(effectPath, target, out Handle handle);
        return handle;
    }

    public void RemoveHandle(Handle handle)
    {
        if (!_infos.TryGet(handle, out BaseBuffEffectInfo? info)) return;
        _infos.Remove(handle); // before Dispose, which clears the path and the target that are the info's key in the table
        info.Dispose();
    }

    public void RemoveAllHandle(Entity unitGroup)
    {
        List<Handle> ended = ListPool<Handle>.Alloc();
        foreach (Handle<int> handle in _infos)
            if (_infos[handle]!.target == unitGroup) ended.Add(handle);
        RemoveAndRelease(ended);
    }

    void RemoveAndRelease(List<Handle> ended)
    {
        foreach (Handle handle in ended) RemoveHandle(handle);
        ListPool<Handle>.Release(ended);
    }

    bool TryCreateBuff(string? effectPath, Entity target, out Handle handle)
    {
        handle = Handle.INVALID;
        if (string.IsNullOrEmpty(effectPath) || !ArchiveSystem.Instance.Contains(effectPath)) return false;
        bool isGroup = _unitGroupMask.Matches(target);
        if (!isGroup && !_unitMask.Matches(target)) return false;
        BaseBuffEffectInfo info = isGroup
            ? new UnitGroupBuffEffectInfo { path = effectPath, target = target, units = _unitMask, groups = _unitGroupMask }
            : new UnitBuffEffectInfo { path = effectPath, target = target, units = _unitMask };
        if (!_infos.TryAdd(info, out Handle<int> added))
        {
            info.Dispose();
            return false;
        }
        handle = added;
        return true;
    }

    protected override void OnCreate()
    {
        _unitGroupMask = World.Query().All<UnitGroup, UnitGroup.Placement>().Build();
        _unitMask = World.Query().All<Unit, LocalTransform, Unit.Fallback>().Build();
    }

    protected override void OnUpdate()
    {
        if (_infos.Count == 0) return;
        List<Handle> ended = ListPool<Handle>.Alloc();
        foreach (Handle<int> handle in _infos)
        {
            BaseBuffEffectInfo info = _infos[handle]!;
            if (!info.IsValid()) ended.Add(handle);
            else info.Refresh(World);
        }
        RemoveAndRelease(ended);
    }

    protected override void OnDestroy()
    {
        foreach (Handle<int> handle in _infos) _infos[handle]!.Dispose();
        _infos.Dispose();
    }
}
