using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The random states of a world's jobs: read it on the main thread and copy the value into the job.</summary>
public struct GlobalThreadRandom : IComponent
{
    public ThreadRandom Value;
}

/// <summary>Makes the world's <see cref="GlobalThreadRandom"/> and has nothing else to do.</summary>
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
