using System;
using System.Collections.Generic;
using Engine.Entities;

namespace Norq;

// The steps in the life of an effect: it begins, has a scene object while it is shown, and ends.
// A container is an entity, such as a unit, with a list of the effects that are bound to it.
public sealed partial class EffectSystem
{
    Query _delayed = null!, _timed = null!, _newBound = null!, _endedBound = null!, _endedContainers = null!;
    Query _new = null!, _ended = null!, _culled = null!, _shown = null!;
    BeginSimulation _begin = null!;
    EndSimulation _end = null!;
    /// <summary>Command buffers: _commands is executed at the end of the simulation, _endings at the start of the next one.</summary>
    CommandBuffer _commands = null!, _endings = null!;
    /// <summary>
    /// The latest requests to end effects, by container and effect id. The value is the request's <see cref="EffectBinderState.order"/>:
    /// effects that were bound after the request continue.
    /// </summary>
    readonly Dictionary<(Entity container, int id), (long, long)> _removals = [];

    protected override void OnCreate()
    {
        _begin = World.System<BeginSimulation>();
        _end = World.System<EndSimulation>();
        _delayed = World.Query().All<Effect, EffectDelay>().Build();
        _timed = World.Query().All<Effect, EffectDestroyAfter>().Absent<EffectDelay>().Build();
        _newBound = World.Query().All<Effect, EffectBinderState>().None<EffectState>().Build();
        _endedBound = World.Query().All<EffectBinderState>().Absent<Effect>().Build();
        _endedContainers = World.Query().All<EffectContainer>().Absent<LocalTransform>().Build();
        _new = World.Query().All<Effect>().None<EffectState>().Absent<EffectBinderState>().Build();
        _ended = World.Query().Present<EffectState>().Absent<Effect, EffectBinderState>().Build();
        _culled = World.Query().All<Effect, EffectState, Visibility>().Absent<EffectDelay>().Build();
        _shown = World.Query().All<Effect, EffectState>().Absent<EffectDelay, Visibility>().Build();
    }

    /// <summary>Uses no jobs, because each step is a short loop over few effects and needs the results of the previous step.</summary>
    protected override void OnUpdate()
    {
        _commands = _end.CreateBuffer();
        _endings = _begin.CreateBuffer();
        CountDelays();
        CountLifetimes();
        Cull();
        Show();
        // Bind() comes after Show(), so that no scene object is created for an effect that a newer effect replaces in the same frame.
        Bind();
        Unbind();
        EmptyContainers();
        Begin();
        End();
    }

    void CountDelays()
    {
        foreach (Chunk chunk in _delayed)
        {
            Span<EffectDelay> delays = chunk.Write<EffectDelay>();
            foreach (int i in chunk)
            {
                delays[i].time -= DeltaTime;
                if (!(delays[i].time > 0)) _commands.Remove<EffectDelay>(chunk.Entities[i]);
            }
        }
    }

    void CountLifetimes()
    {
        foreach (Chunk chunk in _timed)
        {
            Span<EffectDestroyAfter> lifetimes = chunk.Write<EffectDestroyAfter>();
            foreach (int i in chunk)
            {
                lifetimes[i].time -= DeltaTime;
                if (!(lifetimes[i].time > 0)) _endings.Destroy(chunk.Entities[i]);
            }
        }
    }

    /// <summary>
    /// Executes requests to end effects, and adds new effects to their containers. Queries don't return them in order of creation, so their
    /// <see cref="EffectBinderState.order"/> is compared.
    /// </summary>
    void Bind()
    {
        EntityRows entities = World.Entities;
        _removals.Clear();
        foreach (Chunk chunk in _newBound) Remove(chunk, entities);
        foreach (Chunk chunk in _newBound) Bind(chunk, entities);
    }

    void Remove(in Chunk chunk, EntityRows entities)
    {
        ReadOnlySpan<Effect> effects = chunk.Read<Effect>();
        ReadOnlySpan<EffectBinderState> binders = chunk.Read<EffectBinderState>();
        foreach (int i in chunk)
        {
            if (effects[i].template != Entity.Null) continue;
            if (entities[binders[i].container].TryGet(out Buffer<EffectContainer> bound)) Remove(bound, binders[i].id);
            (Entity container, int id) key = (binders[i].container, binders[i].id);
            if (!_removals.TryGetValue(key, out (long, long) last) || !binders[i].IsBefore(last)) _removals[key] = binders[i].order;
            EndUnbound(chunk.Entities[i]);
        }
    }

    void Bind(in Chunk chunk, EntityRows entities)
    {
        ReadOnlySpan<Entity> ids = chunk.Entities;
        ReadOnlySpan<Effect> effects = chunk.Read<Effect>();
        ReadOnlySpan<EffectBinderState> binders = chunk.Read<EffectBinderState>();
        foreach (int i in chunk)
        {
            if (effects[i].template == Entity.Null) continue;
            bool isRemoved = _removals.Count > 0
                && _removals.TryGetValue((binders[i].container, binders[i].id), out (long, long) removal) && binders[i].IsBefore(removal);
            if (!isRemoved && entities[binders[i].container].TryGet(out Buffer<EffectContainer> container)
                && TryMakeSpace(container, binders[i], entities))
            {
                container.Add(new EffectContainer { fx = ids[i], id = binders[i].id });
                chunk.SetEnabled<EffectState>(i, true);
            }
            else EndUnbound(ids[i]);
        }
    }

    /// <summary>
    /// Destroys an entity that was never added to a container's list of effects. Removes its <see cref="EffectBinderState"/> first, so that
    /// <see cref="Unbind()"/> doesn't search the list for the entity.
    /// </summary>
    void EndUnbound(Entity fx)
    {
        _endings.Remove<EffectBinderState>(fx);
        _endings.Destroy(fx);
    }

    /// <summary>
    /// If the container already has the maximum number of effects with this id, ends one of them. Returns false if the new effect must end
    /// instead.
    /// </summary>
    bool TryMakeSpace(Buffer<EffectContainer> container, in EffectBinderState binder, EntityRows entities)
    {
        int count = 0, first = -1;
        for (int i = 0; i < container.Length && count < binder.maxSameCount; i++)
        {
            if (container[i].id != binder.id) continue;
            if (count++ == 0) first = i;
        }
        if (first < 0 || count < binder.maxSameCount) return true;
        // Effects aren't processed in the order in which they were bound, so an effect in the container can be newer than the one to add.
        if (entities[container[first].fx].TryGet(out EffectBinderState present) && binder.IsBefore(present.order)) return false;
        _endings.Destroy(container[first].fx);
        container.RemoveUnordered(first);
        return true;
    }

    void Remove(Buffer<EffectContainer> container, int id)
    {
        for (int i = container.Length - 1; i >= 0; i--)
        {
            if (container[i].id != id) continue;
            _endings.Destroy(container[i].fx);
            container.RemoveUnordered(i);
        }
    }

    /// <summary>Removes ended effects from the lists of the entities to which they were bound, and releases their scene objects.</summary>
    void Unbind()
    {
        EntityRows entities = World.Entities;
        foreach (Chunk chunk in _endedBound)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<EffectBinderState> binders = chunk.Read<EffectBinderState>();
            ReadOnlySpan<EffectState> states = chunk.Read<EffectState>();
            foreach (int i in chunk)
            {
                if (!states.IsEmpty && states[i].instance != Entity.Null) _endings.Destroy(states[i].instance);
                if (entities[binders[i].container].TryGet(out Buffer<EffectContainer> container)) Remove(container, ids[i]);
                _commands.Remove<EffectState>(ids[i]);
                _commands.Remove<EffectBinderState>(ids[i]);
            }
        }
    }

    static void Remove(Buffer<EffectContainer> container, Entity fx)
    {
        for (int i = 0; i < container.Length; i++)
        {
            if (container[i].fx != fx) continue;
            container.RemoveUnordered(i);
            return;
        }
    }

    /// <summary>Ends the effects that are bound to destroyed entities, such as units that were removed.</summary>
    void EmptyContainers()
    {
        foreach (Chunk chunk in _endedContainers)
            foreach (int i in chunk)
            {
                foreach (ref EffectContainer bound in chunk.Buffer<EffectContainer>(i)) _endings.Destroy(bound.fx);
                _commands.Remove<EffectContainer>(chunk.Entities[i]);
            }
    }

    void Begin()
    {
        foreach (Chunk chunk in _new)
        {
            ReadOnlySpan<Effect> effects = chunk.Read<Effect>();
            foreach (int i in chunk)
                if (effects[i].template == Entity.Null) _endings.Destroy(chunk.Entities[i]);
                else chunk.SetEnabled<EffectState>(i, true);
        }
    }

    void End()
    {
        foreach (Chunk chunk in _ended)
        {
            ReadOnlySpan<EffectState> states = chunk.Read<EffectState>();
            foreach (int i in chunk)
            {
                if (states[i].instance != Entity.Null) _endings.Destroy(states[i].instance);
                _commands.Remove<EffectState>(chunk.Entities[i]);
            }
        }
    }

    void Cull()
    {
        foreach (Chunk chunk in _culled)
        {
            ReadOnlySpan<Effect> effects = chunk.Read<Effect>();
            Span<EffectState> states = chunk.Write<EffectState>();
            ReadOnlySpan<Visibility> visibility = chunk.Read<Visibility>();
            foreach (int i in chunk)
            {
                if (visibility[i].value) Show(chunk.Entities[i], effects[i], ref states[i]);
                else if (states[i].instance != Entity.Null)
                {
                    _commands.Destroy(states[i].instance);
                    states[i].instance = Entity.Null;
                }
            }
        }
    }

    void Show()
    {
        foreach (Chunk chunk in _shown)
        {
            ReadOnlySpan<Effect> effects = chunk.Read<Effect>();
            Span<EffectState> states = chunk.Write<EffectState>();
            foreach (int i in chunk) Show(chunk.Entities[i], effects[i], ref states[i]);
        }
    }

    void Show(Entity fx, in Effect effect, ref EffectState state)
    {
        if (state.instance != Entity.Null || effect.template == Entity.Null) return;
        Entity instance = state.instance = _commands.Instantiate(effect.template);
        _commands.Add(instance, new Parent { Value = fx });
        // Places the scene object immediately. Otherwise, it could appear at the world origin if the effect is destroyed right away.
        _commands.Set(instance, World.Get<LocalToWorld>(fx));
        // Parts of the scene object follow the effect's nodes. Without nodes, the scene object itself follows the effect.
        if (!World.Entities[fx].TryGet(out Buffer<UnitEffectChild> nodes) || nodes.Length == 0)
            _commands.Add<TemplateEntitySystem.FollowingChild>(instance);
    }
}
