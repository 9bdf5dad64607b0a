using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

// What scripts can find out about groups.
public sealed partial class UnitGroupSystem
{
    public Transform? GetTransform(Entity leader) => _states.GetValueOrDefault(leader)?.transform;
    public Vector3 GetTranslation(Entity leader) =>
        GetTransform(leader) is { } transform && transform != null ? transform.position : Vector3.zero;
    public Quaternion GetRotation(Entity leader) =>
        _states.TryGetValue(leader, out UnitGroupHybridState? state) ? state.rotation : Quaternion.identity;
    public Color32 GetColor(Entity leader) => _states.TryGetValue(leader, out UnitGroupHybridState? state) ? state.color : default;
    public bool IsVisible(Entity leader) => _states.TryGetValue(leader, out UnitGroupHybridState? state) && state.visible;
    public bool IsVisibleUnderWarMask(Entity leader) =>
        GetTransform(leader) is { } transform && transform != null && TerrainWarMaskProducer.IsVisible(transform.position);

    public float GetRadius(Entity leader) => TryGetGroup(leader, out EntityRow group) ? group.Get<UnitGroup>().radius : 0;
    /// <summary>Whether the group isn't marching.</summary>
    public bool IsArrive(Entity leader) =>
        TryGetGroup(leader, out EntityRow group) && group.Get<UnitGroup.StateMachine>().state != UnitGroup.State.MARCH;
    public bool IsInBattle(Entity leader) =>
        TryGetGroup(leader, out EntityRow group) && group.TryGet(out Buffer<UnitGroup.AttackRelationMember> enemies) && enemies.Length > 0;

    /// <summary>Counts the members that can march and whose slots are marked as alive.</summary>
    public int CountAliveMembers(Entity leader)
    {
        int count = 0;
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
            if (slot.IsAliveCommonDynamicUnit) count++;
        return count;
    }

    /// <param name="duration">Remaining seconds of the march.</param>
    /// <param name="partial">Whether the path ends before the ordered destination.</param>
    public bool TryGetDestination(Entity leader, out Vector3 destination, out float duration, out bool partial)
    {
        destination = default;
        duration = 0;
        partial = false;
        if (!_states.TryGetValue(leader, out UnitGroupHybridState? state)
            || state.nav is not (NavStatus.PARTIAL or NavStatus.COMPLETE)) return false;
        destination = state.destination;
        duration = state.duration;
        partial = state.nav == NavStatus.PARTIAL;
        return true;
    }

    /// <summary>Returns the members over which indicators can be shown. The list is valid until the next frame.</summary>
    public bool TryGetMembersData(Entity leader, out ReadOnlySpan<UnitGroupMemberData> members)
    {
        members = default;
        return World.HasSingleton<UnitGroup.UnitGroupSyncMembers>()
            && World.Singleton<UnitGroup.UnitGroupSyncMembers>().TryGet(leader, out members);
    }
}

/// <summary>A visible member, over which an indicator can be shown.</summary>
public struct UnitGroupMemberData
{
    public Entity id;
    public Color32 color;
    /// <summary>Position on the ground.</summary>
    public Vector3 translation;
    public float radius;
    public bool underWarMask;
}
