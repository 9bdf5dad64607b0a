using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>
/// Works on the entities of a world once a frame. Attributes say in which group and after or before whom.
/// Jobs in <see cref="Dependency"/> end with the update, so that whoever comes next may read and change everything.
/// </summary>
public abstract class GameSystem
{
    readonly List<Query> _needs = [];
    internal SystemGroup? parent;
    bool _isRunning;

    public World World { get; private set; } = null!;

    /// <summary>The system's own entity. Its components can be found as <see cref="World.Singleton"/>.</summary>
    public Entity Self { get; private set; }

    public bool Enabled { get; set; } = true;

    /// <summary>Rises with each update, afterwards: within an update it is that of the one before.</summary>
    public uint LastUpdateVersion { get; private set; }

    /// <summary>What this update has scheduled so far.</summary>
    protected JobHandle Dependency { get; set; }

    /// <summary>Seconds since the last frame.</summary>
    protected float DeltaTime => World.DeltaTime;

    protected virtual void OnCreate() { }
    /// <summary>Before the first update, and before the next one after a stop.</summary>
    protected virtual void OnStartRunning() { }
    protected virtual void OnUpdate() { }
    /// <summary>The system is switched off, what it needs is gone, or the world ends.</summary>
    protected virtual void OnStopRunning() { }
    protected virtual void OnDestroy() { }

    /// <summary>No updates while nothing matches. Several of these must all match something.</summary>
    protected void RunWhileAny(Query query) => _needs.Add(query);

    /// <summary>No updates while no entity has this component, a system's own one included.</summary>
    protected void RunWhile<T>() where T : IComponent => RunWhileAny(World.Holders<T>());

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
            // Also what an update that failed had begun.
            World.CompleteJobs();
            LastUpdateVersion = World.NextVersion();
        }
    }

    bool CanRun()
    {
        if (!Enabled) return false;
        foreach (Query query in _needs)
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
