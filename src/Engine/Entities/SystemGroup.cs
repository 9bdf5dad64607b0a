using System;
using System.Collections.Generic;
using System.Reflection;

namespace Engine.Entities;

/// <summary>
/// Systems that run one after the other: as the group lists them, as their attributes ask, else in the order in which they were made.
/// Groups can hold groups.
/// </summary>
public abstract class SystemGroup : GameSystem
{
    readonly List<GameSystem> _members = [];
    GameSystem[]? _order;

    /// <summary>Members, one after the other. Those that it doesn't name find their place by their attributes.</summary>
    protected virtual Type[] Order => [];

    internal void Add(GameSystem system)
    {
        system.parent = this;
        _members.Add(system);
        // A new system can also be what others, here or in a neighbouring group, want to stand before.
        for (SystemGroup? group = this; group is not null; group = group.parent) group._order = null;
    }

    /// <summary>One that fails is logged and doesn't keep the others from running.</summary>
    protected override void OnUpdate()
    {
        foreach (GameSystem system in _order ??= Sort())
        {
            try
            {
                system.Update();
            }
            catch (Exception exception)
            {
                Log.Exception(system.GetType().Name, exception);
            }
        }
    }

    protected override void OnStopRunning()
    {
        foreach (GameSystem member in _members) member.Stop();
    }

    GameSystem[] Sort()
    {
        var waitsFor = new Dictionary<GameSystem, HashSet<GameSystem>>();
        foreach (GameSystem member in _members) waitsFor[member] = [];
        GameSystem? last = null;
        foreach (Type type in Order)
        {
            if (World.FindSystem(type) is not { } listed || listed.parent != this) continue;
            if (last is not null) waitsFor[listed].Add(last);
            last = listed;
        }
        foreach (GameSystem member in _members) CollectOrder(member, member, waitsFor);

        var order = new List<GameSystem>(_members.Count);
        var left = new List<GameSystem>(_members);
        while (left.Count > 0)
        {
            GameSystem? next = null;
            foreach (GameSystem member in left)
                if (waitsFor[member].Count == 0 && (next is null || Rank(member) < Rank(next))) next = member;
            if (next is null)
                throw new InvalidOperationException($"{GetType().Name} has no order: {string.Join(", ", left)} wait for one another");
            left.Remove(next);
            order.Add(next);
            foreach (HashSet<GameSystem> others in waitsFor.Values) others.Remove(next);
        }
        return [.. order];
    }

    /// <summary>What a system asks for holds for the member of this group that it stands in.</summary>
    void CollectOrder(GameSystem system, GameSystem member, Dictionary<GameSystem, HashSet<GameSystem>> waitsFor)
    {
        foreach (OrderAttribute wish in system.GetType().GetCustomAttributes<OrderAttribute>())
        {
            if (World.FindSystem(wish.Other) is not { } named || MemberWith(named) is not { } other || other == member) continue;
            if (wish.IsAfter) waitsFor[member].Add(other);
            else waitsFor[other].Add(member);
        }
        if (system is SystemGroup group)
            foreach (GameSystem inner in group._members) CollectOrder(inner, member, waitsFor);
    }

    GameSystem? MemberWith(GameSystem system)
    {
        GameSystem? at = system;
        while (at is not null && at.parent != this) at = at.parent;
        return at;
    }

    static int Rank(GameSystem system) =>
        system.GetType().IsDefined(typeof(RunsFirstAttribute)) ? 0 : system.GetType().IsDefined(typeof(RunsLastAttribute)) ? 2 : 1;
}

/// <summary>Before everything else of the frame's entity work.</summary>
public sealed class InitializationGroup : SystemGroup;

/// <summary>The game moves on. Systems without a group of their own are here.</summary>
public sealed class SimulationGroup : SystemGroup;

/// <summary>After the late component updates: what is to be seen of it.</summary>
public sealed class PresentationGroup : SystemGroup;
