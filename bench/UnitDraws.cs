/*
 * Measures two stages of drawing units, with a helper that loads shaders and the swordsman from
 * the repository's content. UnitRecordWrites fills the records of 10,000 visible units and queues
 * their draws without rendering, whereas AnimatedUnits sets the animation state of 300 soldiers
 * and renders whole frames. Both build their units in a world of their own after Loop.Start and
 * dispose it before Loop.Stop. Records and Draw end the job system's frame themselves.
 */
using System;
using System.IO;
using System.Linq;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Preparing 10,000 units for drawing. Target: at most 5 times as long as copying 20,000 <see cref="UnitRecord"/>s, and no memory
/// allocations.
/// </summary>
[InvocationCount(16), IterationCount(400), WarmupCount(600)]
public class UnitRecordWrites
{
    const int COUNT = 10_000, FIGURES = 6;

    readonly UnitRecord[] _from = new UnitRecord[COUNT], _to = new UnitRecord[COUNT];
    readonly UnitRecords _records = new();
    World _world = null!;
    Query _all = null!;
    Material _material = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _material = new Material(Figures.Shader("Unit"));
        _world = new World("bench");
        for (int kind = 0; kind < FIGURES; kind++)
        {
            UnitBuilder builder = new UnitBuilder(_world, ArchetypeContext.Get<SoldierUnit.Archetype>(_world), new UnitData(), 1)
                .InitializeRenderer(Color.white, drawBehind: true);
            // Deals the units out to six kinds, each with its own UnitData: as 10,000 = 6 * 1666 +
            // 4, kinds 0 to 3 get 1667 units and the others 1666. They stand in a grid of 100 by
            // 100, with unit 1234 at x = 34 and z = 12.
            for (int i = kind; i < COUNT; i += FIGURES)
                _world.Get<Visibility>(builder.Build(new LocalTransform(new Vector3(i % 100, 0, i / 100), Quaternion.identity))).value = true;
        }
        _all = _world.Query().All<Visibility, VisibilityBounds, LocalToWorld, Unit, GPUAnimationRenderer>().Build();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _records.Dispose();
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void CopiesOfRecords()
    {
        _from.CopyTo(_to, 0);
        _to.CopyTo(_from, 0);
    }

    [Benchmark]
    public void Records()
    {
        _records.Update(_all, default, default);
        foreach (ref readonly UnitRecords.Draw draw in _records.Draws)
            for (int i = 0; i < draw.count; i += GPUAnimationSystem.MAX_BATCH_SIZE)
            {
                // Longer draws are cut into slices, and the last one gets what is left. With a
                // limit of 1000, for example, 1667 units would give 1000 and 667.
                int count = Math.Min(GPUAnimationSystem.MAX_BATCH_SIZE, draw.count - i);
                Graphics.DrawMeshes(StandardMeshes.cube, 0, _material, _records.Slice(draw, i, count), _records.Bounds);
            }
        // Nothing is rendered here, so the queued requests are dropped; otherwise they would pile
        // up with each invocation.
        DrawRequests.Clear();
        JobSystem.EndFrame();
    }
}

/// <summary>
/// Drawing 300 soldiers that run or attack, some of them in a transition, compared with the same soldiers in their rest pose.
/// Target: at most 1.3 times as long.
/// </summary>
public class AnimatedUnits
{
    const int COUNT = 300;

    World _world = null!;
    Query _all = null!;
    GPUAnimationSystem _drawing = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 640, 360, offscreen: true);
        RenderPipeline.asset.msaaSampleCount = 1;
        var camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(0, 12, -18), Quaternion.Euler(38, 0, 0));
        new SceneObject("sun").AddComponent<Light>()!.transform.rotation = Quaternion.Euler(45, -60, 0);
        _world = new World("bench");
        _drawing = _world.System<GPUAnimationSystem>();
        UnitData soldier = Figures.Swordsman();
        UnitBuilder builder = new UnitBuilder(_world, ArchetypeContext.Get<SoldierUnit.Archetype>(_world), soldier, 1)
            .InitializeRenderer(Color.white, drawBehind: true);
        for (int i = 0; i < COUNT; i++)
            _world.Get<Visibility>(builder.Build(new LocalTransform(new Vector3(i % 20 - 10, 0, i / 20 - 8), Quaternion.identity))).value = true;
        _all = _world.Query().All<Unit, GPUAnimationController, GPUAnimationTransition>().Build();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void RestPose() => Draw(moves: false);

    [Benchmark]
    public void Clips() => Draw(moves: true);

    /// <summary>
    /// Both benchmarks take this path and write the same components, so that they differ only in
    /// the poses. The counter runs on across chunks, whereas i is an index within one chunk. Every
    /// third soldier attacks, so those in a transition, every sixth, are all attackers.
    /// </summary>
    void Draw(bool moves)
    {
        int next = 0;
        foreach (Chunk chunk in _all)
        {
            ReadOnlySpan<Unit> units = chunk.Read<Unit>();
            Span<GPUAnimationController> controllers = chunk.Write<GPUAnimationController>();
            Span<GPUAnimationTransition> transitions = chunk.Write<GPUAnimationTransition>();
            foreach (int i in chunk)
            {
                UnitData.Animation animation = next % 3 == 0 ? UnitData.Animation.ATTACK : UnitData.Animation.RUN;
                // Must be written before the transition, which takes its clip from this
                // controller.
                controllers[i] = moves ? new() { clip = units[i].animation.Value.ClipOf(animation), times = next * 0.01f } : default;
                // Every sixth unit is in a transition from another pose.
                transitions[i] = new GPUAnimationTransition
                {
                    clip = (ushort)controllers[i].clip.From, lastFrame = 9,
                    value = moves && next % 6 == 0 ? 0.5f : 1,
                };
                next++;
            }
        }
        _drawing.Update();
        RenderPipeline.DrawFrame();
        // Waits until the GPU has finished, so that its work counts too and not just the issuing
        // of commands.
        GraphicsDevice.gl.Finish();
        JobSystem.EndFrame();
    }
}

/// <summary>Loads the demo game's shaders and units.</summary>
static class Figures
{
    static readonly string s_folder = Path.Combine(Repository.Folder, "content", "assets", "units");

    /// <summary>
    /// An include without a file gives null instead of an exception, while a missing main file
    /// throws.
    /// </summary>
    public static Shader Shader(string name) => new(name, File.ReadAllText(Path.Combine(s_folder, name + ".glsl")), include =>
        Path.Combine(s_folder, include + ".glsl") is var path && File.Exists(path) ? File.ReadAllText(path) : null);

    public static UnitData Swordsman()
    {
        // Makes the whole army to get one unit; First throws if none has this name.
        var army = Pack.Tin.Army.Make(Shader("Unit"), Shader("UnitPlain"), Shader("UnitOutline"));
        return (UnitData)army.First(static made => made.name == "Swordsman").asset;
    }
}
