using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Who is in a group, where they stand and what they look like.
public sealed partial class UnitGroupSystem
{
    /// <summary>Whoever builds a member asks first, so that none is made in vain.</summary>
    /// <param name="slot">The place among the group's placements that it will have.</param>
    internal bool HasRoom(Entity leader, EntityRow group, out int slot)
    {
        slot = group.TryGet(out Buffer<UnitGroup.Placement> placements) ? placements.Length : 0;
        if (slot < UnitGroup.MAX_MEMBERS) return true;
        ForgetGone(leader);
        slot = placements.Length;
        if (slot < UnitGroup.MAX_MEMBERS) return true;
        Refuse(leader, slot);
        return false;
    }

    /// <summary>After many waves the dead would fill a group. Those whom a health ratio took stay: it counts them.</summary>
    internal void ForgetGone(Entity leader)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        bool isWhole = group.Get<UnitGroup.HealthRatio>().value == 1;
        Drop(group, slot => (isWhole || !slot.UpdateHealthRatio) && (IsGone(slot) || HasFaded(slot)));
    }

    bool IsGone(UnitGroup.Placement slot) => !World.Everything.Matches(slot.member);

    /// <summary>A siege unit that has fallen waits for scripts to end it. Without its slot it goes by itself.</summary>
    bool HasFaded(UnitGroup.Placement slot) => slot.IsVirtual
        && World.TryGet(slot.member, out Unit.StateMachine machine) && machine is { state: Unit.State.DIE, time: <= 0 };

    void Refuse(Entity leader, int count) => Log.Error("UnitGroup", $"{GetTransform(leader)?.name} has {count} members and takes no more.");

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
        if (!TryGetGroup(leader, out EntityRow group) || !Drop(group, slot => slot.member == member)) return;
        using CommandBuffer commands = World.Commands();
        commands.Destroy(member);
        commands.Playback();
    }

    /// <summary>Slots whose members are gone.</summary>
    public void ClearInvalidEntityInPlacementBuffer(Entity leader)
    {
        if (TryGetGroup(leader, out EntityRow group)) Drop(group, IsGone);
    }

    /// <summary>Takes slots away. Where the others were sent to isn't counted anew: that comes with the next assignment.</summary>
    static bool Drop(EntityRow group, Predicate<UnitGroup.Placement> isGone)
    {
        group.TryGet(out Buffer<UnitGroup.Placement> placements);
        group.TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects);
        int before = placements.Length;
        for (int i = before - 1; i >= 0; i--)
        {
            if (!isGone(placements[i])) continue;
            placements.RemoveAt(i);
            redirects.RemoveAt(i);
        }
        return placements.Length < before;
    }

    /// <summary>A slot of its own choice.</summary>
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

    /// <param name="immediate">Members don't walk there, they are there.</param>
    public void UpdatePlacements(Entity leader, bool immediate = false) =>
        LayOut(leader, immediate, UnitGroup.UpdatePlacements);
    public void UpdatePlacementsRandom(Entity leader, bool immediate = false) =>
        LayOut(leader, immediate, UnitGroup.UpdatePlacementsRandom);
    public void UpdatePlacementsToSquare(Entity leader, bool immediate = false) =>
        LayOut(leader, immediate, UnitGroup.UpdatePlacementsToSquare);

    delegate float Layout(Buffer<UnitGroup.Placement> placements, EntityRows units);

    void LayOut(Entity leader, bool immediate, Layout layout)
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

    /// <summary>The share of members that stays alive.</summary>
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
