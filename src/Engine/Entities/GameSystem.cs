using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>Updates the entities of a world in each frame. Attributes can set its group, and its order relative to other systems.</summary>
public abstract class GameSystem
{
    readonly List<Query> _requiredQueries = [];
    internal SystemGroup? parent;
    bool _isRunning;

    public World World { get; private set; } = null!;

    /// <summary>The system's own entity. Its components can be accessed with <see cref="World.Singleton"/>.</summary>
    public Entity Self { get; private set; }

    public bool Enabled { get; set; } = true;

    /// <summary>Number of this system's last finished update. The world numbers the updates of all its systems consecutively.</summary>
    public uint LastUpdateVersion { get; private set; }

    /// <summary>The jobs that this update has scheduled; set by the derived class. Completed before the next system runs.</summary>
    protected JobHandle Dependency { get; set; }

    /// <summary>Seconds of game time since the last frame.</summary>
    protected float DeltaTime => World.DeltaTime;

    protected virtual void OnCreate() { }
    /// <summary>Called before the first update, and before the first update after each <see cref="OnStopRunning"/>.</summary>
    protected virtual void OnStartRunning() { }
    protected virtual void OnUpdate() { }
    /// <summary>
    /// Called when the system stops running, for example because it was disabled, or because no entities that it needs are left.
    /// </summary>
    protected virtual void OnStopRunning() { }
    protected virtual void OnDestroy() { }

    /// <summary>Skips updates while no entity matches the query. With several queries, each of them must match an entity.</summary>
    protected void RunWhileAny(Query query) => _requiredQueries.Add(query);

    /// <summary>Skips updates while no entity has this component. Templates don't count, but the systems' own entities do.</summary>
    protected void RunWhile<T>() where T : IComponent => RunWhileAny(World.QueryWith<T>());

    internal void Create(World world)
    {
        World = world;
        Self = world.Create(world.Archetype(typeof(SystemEntity)), GetType().Name);
        OnCreate();
    }

    internal void Update()
    {
        if (!CanRun())
        {
            Stop();
            return;
        }
        if (!_isRunning)
        {
            _isRunning = true;
            OnStartRunning();
        }
        try
        {
            Dependency = default;
            OnUpdate();
            Dependency.Complete();
        }
        finally
        {
            // After an exception, jobs that the update scheduled may still be running.
            World.CompleteJobs();
            LastUpdateVersion = World.NextVersion();
        }
    }

    bool CanRun()
    {
        if (!Enabled) return false;
        foreach (Query query in _requiredQueries)
            if (query.IsEmpty) return false;
        return true;
    }

    internal void Stop()
    {
        if (!_isRunning) return;
        _isRunning = false;
        OnStopRunning();
    }

    internal void Destroy()
    {
        try
        {
            Stop();
        }
        finally
        {
            OnDestroy();
        }
    }
}
