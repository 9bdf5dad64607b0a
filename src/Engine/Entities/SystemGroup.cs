using System;
using System.Collections.Generic;
using System.Reflection;

namespace Engine.Entities;

/// <summary>
/// Runs systems one after the other, in the order that <see cref="Order"/> and attributes demand.
/// Without such rules, they normally run in the order of their creation.
/// </summary>
public abstract class SystemGroup : GameSystem
{
    readonly List<GameSystem> _members = [];
    GameSystem[]? _order;

    /// <summary>Types of members in the order in which they must run. Doesn't have to list all members.</summary>
    protected virtual Type[] Order => [];

    internal void Add(GameSystem system)
    {
        system.parent = this;
        _members.Add(system);
        // The order of the outer groups can also depend on the new system, because attributes may name systems of other groups.
        for (SystemGroup? group = this; group is not null; group = group.parent) group._order = null;
    }

    /// <summary>Logs exceptions and continues with the next system.</summary>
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
                throw new InvalidOperationException($"{GetType().Name} can't order {string.Join(", ", left)}: each must run after another");
            left.Remove(next);
            order.Add(next);
            foreach (HashSet<GameSystem> others in waitsFor.Values) others.Remove(next);
        }
        return [.. order];
    }

    /// <summary>
    /// Reads the order attributes of a system and of all systems nested in it, and adds the required order to
    /// <paramref name="waitsFor"/>.
    /// </summary>
    /// <param name="member">The member of this group that contains the system, or the system itself if it is a member.</param>
    /// <param name="waitsFor">For each member of this group, the members that must run before it.</param>
    void CollectOrder(GameSystem system, GameSystem member, Dictionary<GameSystem, HashSet<GameSystem>> waitsFor)
    {
        foreach (OrderAttribute rule in system.GetType().GetCustomAttributes<OrderAttribute>())
        {
            if (World.FindSystem(rule.Other) is not { } named || MemberWith(named) is not { } other || other == member) continue;
            if (rule.IsAfter) waitsFor[member].Add(other);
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

/// <summary>Runs before the simulation in each frame, but after the updates of components.</summary>
public sealed class InitializationGroup : SystemGroup;

/// <summary>Updates the game. The default group of systems, see <see cref="InGroupAttribute"/>.</summary>
public sealed class SimulationGroup : SystemGroup;

/// <summary>Prepares what is drawn. Runs after the late updates of components.</summary>
public sealed class PresentationGroup : SystemGroup;
