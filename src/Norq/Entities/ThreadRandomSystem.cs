using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Random numbers for the world's jobs. Read this component on the main thread, and copy its value into the job.</summary>
public struct GlobalThreadRandom : IComponent
{
    public ThreadRandom Value;
}

/// <summary>Creates the world's <see cref="GlobalThreadRandom"/>. The system itself is never updated.</summary>
[InGroup<InitializationGroup>]
public sealed class ThreadRandomSystem : GameSystem
{
    ThreadRandom _randoms;

    protected override void OnCreate()
    {
        Enabled = false;
        _randoms = new ThreadRandom((uint)MainRandom.Range(0, int.MaxValue), Allocator.Persistent);
        World.Add(Self, new GlobalThreadRandom { Value = _randoms });
    }

    protected override void OnDestroy() => _randoms.Dispose();
}
