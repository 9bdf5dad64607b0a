using System;
using Engine;
using Engine.Entities;

namespace Norq;

// The members of groups, their slots and their appearance.
public sealed partial class UnitGroupSystem
{
    /// <summary>Whether a member can be added. Tries to make space in a full group. Must be checked before creating a member.</summary>
    /// <param name="slot">Index of the new member's placement.</param>
    internal bool HasFreeSlot(Entity leader, EntityRow group, out int slot)
    {
        slot = group.TryGet(out Buffer<UnitGroup.Placement> placements) ? placements.Length : 0;
        if (slot < UnitGroup.MAX_MEMBERS) return true;
        RemoveDeadMembers(leader);
        slot = placements.Length;
        if (slot < UnitGroup.MAX_MEMBERS) return true;
        LogFull(leader, slot);
        return false;
    }

    /// <summary>Tries to make space for new members by removing slots of dead members whose bodies have disappeared.</summary>
    internal void RemoveDeadMembers(Entity leader)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        // Below full health, slots that the health ratio includes must be kept: with fewer slots, the same ratio would kill more members.
        bool hasFullHealth = group.Get<UnitGroup.HealthRatio>().value == 1;
        RemoveSlots(group, slot => (hasFullHealth || !slot.UpdateHealthRatio) && (IsDestroyed(slot) || IsFadedSiegeUnit(slot)));
    }

    bool IsDestroyed(UnitGroup.Placement slot) => !World.Everything.Matches(slot.member);

    /// <summary>Whether the member is a dead siege unit that has faded out. Such units exist until their slots are removed.</summary>
    bool IsFadedSiegeUnit(UnitGroup.Placement slot) => slot.IsVirtual
        && World.TryGet(slot.member, out Unit.StateMachine machine) && machine is { state: Unit.State.DIE, time: <= 0 };

    void LogFull(Entity leader, int count) =>
        Log.Error("UnitGroup", $"Can't add a unit to {GetTransform(leader)?.name}: the group already has {count} members, the maximum.");

    public void Add(Entity leader, in UnitGroup.Placement placement)
    {
        EntityRow group = World.Entities[leader];
        if (!group.TryGet(out Buffer<UnitGroup.Placement> placements)
            || !group.TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects)) return;
        placements.Add(placement);
        redirects.Add(new UnitGroup.PlacementRedirectIndex { value = (byte)redirects.Length });
    }

    public void RemoveMember(Entity leader, Entity member)
    {
        if (!TryGetGroup(leader, out EntityRow group) || !RemoveSlots(group, slot => slot.member == member)) return;
        using CommandBuffer commands = World.Commands();
        commands.Destroy(member);
        commands.Playback();
    }

    /// <summary>Removes slots whose members no longer exist.</summary>
    public void ClearInvalidEntityInPlacementBuffer(Entity leader)
    {
        if (TryGetGroup(leader, out EntityRow group)) RemoveSlots(group, IsDestroyed);
    }

    /// <summary>
    /// Removes the slots of matching members. Doesn't adjust the <see cref="UnitGroup.PlacementRedirectIndex"/> of the remaining members,
    /// so these may use wrong slots until slots are assigned again.
    /// </summary>
    static bool RemoveSlots(EntityRow group, Predicate<UnitGroup.Placement> mustRemove)
    {
        group.TryGet(out Buffer<UnitGroup.Placement> placements);
        group.TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects);
        int before = placements.Length;
        for (int i = before - 1; i >= 0; i--)
        {
            if (!mustRemove(placements[i])) continue;
            placements.RemoveAt(i);
            redirects.RemoveAt(i);
        }
        return placements.Length < before;
    }

    /// <summary>Sets the position of a member's slot, relative to the leader.</summary>
    public void SetPlacement(Entity leader, Entity member, bool invincible, Vector3 relative)
    {
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
        {
            if (slot.member != member) continue;
            slot.relative = relative;
            slot.HasPlace = true;
            slot.SetIsInvincible(invincible);
            return;
        }
    }

    /// <param name="immediate">
    /// Moves members to their slots immediately, instead of letting them walk there. PVE units and arcade soldiers never walk to slots.
    /// </param>
    public void UpdatePlacements(Entity leader, bool immediate = false) =>
        ApplyLayout(leader, immediate, UnitGroup.UpdatePlacements);
    public void UpdatePlacementsRandom(Entity leader, bool immediate = false) =>
        ApplyLayout(leader, immediate, UnitGroup.UpdatePlacementsRandom);
    public void UpdatePlacementsToSquare(Entity leader, bool immediate = false) =>
        ApplyLayout(leader, immediate, UnitGroup.UpdatePlacementsToSquare);

    delegate float Layout(Buffer<UnitGroup.Placement> placements, EntityRows units);

    void ApplyLayout(Entity leader, bool immediate, Layout layout)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        group.TryGet(out Buffer<UnitGroup.Placement> placements);
        SetRadius(leader, layout(placements, World.Entities));
        if (immediate) group.Get<UnitGroup.UpdatePlacementImmediate>().value = true;
        else
        {
            group.Get<UnitGroup.UpdatePlacement>().value = true;
            foreach (ref UnitGroup.Placement slot in placements) SoldierUnit.GoToSlot(World.Entities[slot.member]);
        }
    }

    public void SetRadius(Entity leader, float radius)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        group.Get<UnitGroup>().radius = radius;
        group.Get<VisibilityBounds>() = new VisibilityBounds(new Vector4(0, 0, 0, radius));
    }

    public void SetColor(Entity leader, Color color)
    {
        if (!_states.TryGetValue(leader, out UnitGroupHybridState? state)) return;
        state.color = color;
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
            if (World.Entities[slot.member] is var member && member.Has<GPUAnimationColorPalette>())
                member.Get<GPUAnimationColorPalette>().value = color;
    }

    public void SetOutline(Entity leader, bool isOn)
    {
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
            if (World.Entities[slot.member] is var member && member.Has<GPUAnimationRenderer>())
                member.Get<GPUAnimationRenderer>().Outline = isOn;
    }

    /// <summary>Sets the fraction of the members that stays alive.</summary>
    public void SetHealthRatio(Entity leader, float ratio)
    {
        if (TryGetGroup(leader, out EntityRow group))
            group.Get<UnitGroup.HealthRatio>().value = float.IsNaN(ratio) ? 1 : Math.Clamp(ratio, 0, 1);
    }

    public void SetShield(Entity leader, bool isOn)
    {
        if (TryGetGroup(leader, out EntityRow group)) group.Get<UnitGroup.Shield>().value = isOn;
    }

    public void SetPickMark(Entity leader, int mark)
    {
        if (TryGetGroup(leader, out EntityRow group)) group.Get<UnitGroup.PickMark>().value = mark;
    }
}
