using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

// What groups answer.
public sealed partial class UnitGroupSystem
{
    public Transform? GetTransform(Entity leader) => _states.GetValueOrDefault(leader)?.transform;
    public Vector3 GetTranslation(Entity leader) => default;
    public Quaternion GetRotation(Entity leader) => Quaternion.identity;
    public Color32 GetColor(Entity leader) => default;
    public float GetRadius(Entity leader) => 0;
    public bool IsVisible(Entity leader) => false;
    public bool IsVisibleUnderWarMask(Entity leader) => false;
    public bool IsArrive(Entity leader) => false;
    public bool IsInBattle(Entity leader) => false;
    public int CountAliveMembers(Entity leader) => 0;

    /// <param name="duration">Seconds that are left.</param>
    /// <param name="partial">The way ends before.</param>
    public bool TryGetDestination(Entity leader, out Vector3 destination, out float duration, out bool partial)
    {
        (destination, duration, partial) = (default, 0, false);
        return false;
    }

    public bool TryGetMembersData(Entity leader, out ReadOnlySpan<UnitGroupMemberData> members)
    {
        members = default;
        return false;
    }
}

/// <summary>A member in view, for whoever marks it.</summary>
public struct UnitGroupMemberData
{
    public Entity id;
    public Color32 color;
    /// <summary>Its place on the ground.</summary>
    public Vector3 translation;
    public float radius;
    public bool underWarMask;
}
