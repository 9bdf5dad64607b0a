/*
 * Checks how a world creates, orders, runs and destroys its systems, and how their jobs, command
 * buffers and transforms behave during an update. InWorld clears the shared s_log and hands each
 * test a new world. The small systems between the tests append to that log from their callbacks,
 * and many tests compare it with an expected sequence. As the log is static, a test that reads it
 * has to go through InWorld to start with an empty one.
 */
using System;
using System.Collections.Generic;
using System.Threading;
using Engine.Entities;
using Xunit;

namespace Engine.Tests.Entities;

public class SystemTests
{
    static readonly List<string> s_log = [];

    static void InWorld(Action<World> test) => TestEngine.Run(() =>
    {
        s_log.Clear();
        using var world = new World("test");
        test(world);
    });

    public abstract class Logged : GameSystem
    {
        /// <summary>
        /// GetType returns the derived class, so a subclass logs its own name without any code.
        /// </summary>
        protected override void OnUpdate() => s_log.Add(GetType().Name);
    }

    [InGroup<SimulationGroup>, After<Early>] sealed class Units : SystemGroup;
    [InGroup<Units>, RunsLast] sealed class Last : Logged;
    [InGroup<Units>, After<Walk>] sealed class Shoot : Logged;
    [InGroup<Units>] sealed class Walk : Logged;
    [InGroup<Units>, Before<Walk>] sealed class Think : Logged;
    /// <summary>Isn't in the group <see cref="Units"/>, but has to run after a system in that group.</summary>
    [After<Shoot>] sealed class Late : Logged;
    sealed class Early : Logged;
    [InGroup<PresentationGroup>] sealed class Show : Logged;
    [InGroup<InitializationGroup>] sealed class Prepare : Logged;

    [Fact]
    public void Systems_run_in_their_declared_order_whatever_the_order_of_creation() => InWorld(world =>
    {
        // The order of creation differs from the expected one, so the result has to come from the
        // attributes.
        world.System<Show>();
        world.System<Last>();
        world.System<Late>();
        world.System<Shoot>();
        world.System<Walk>();
        world.System<Think>();
        world.System<Early>();
        world.System<Prepare>();
        // Asking for a system again returns the same instance, so Walk is logged once.
        Assert.Same(world.System<Walk>(), world.System<Walk>());
        TestEngine.Frame();
        // Early precedes the whole group Units, in which Think, Walk, Shoot and Last follow. Late
        // only names Shoot, but has to wait for all of Units, including Last.
        Assert.Equal(["Prepare", "Early", "Think", "Walk", "Shoot", "Last", "Late", "Show"], s_log);
    });

    [OnRequest] sealed class Listed : SystemGroup
    {
        /// <summary>
        /// Absent is listed but not created by the test that uses this group, so the sorting has to
        /// cope with an entry that has no system.
        /// </summary>
        protected override Type[] Order { get; } = [typeof(Third), typeof(First), typeof(Absent), typeof(Second)];
    }

    [InGroup<Listed>] sealed class First : Logged;
    [InGroup<Listed>] sealed class Second : Logged;
    [InGroup<Listed>] sealed class Third : Logged;
    [InGroup<Listed>, Before<First>] sealed class Guest : Logged;
    [InGroup<Listed>, OnRequest] sealed class Absent : Logged;

    [Fact]
    public void A_group_can_list_its_order_and_other_systems_are_sorted_into_it() => InWorld(world =>
    {
        world.System<First>();
        world.System<Second>();
        world.System<Third>();
        world.System<Guest>();
        world.Update(0);
        // Guest isn't in the list. Its attribute Before places it ahead of First, while the listed
        // systems keep their order.
        Assert.Equal(["Third", "Guest", "First", "Second"], s_log);
    });

    /// <summary>
    /// Twin2 is declared before Twin1, so that the order of declaration would give the wrong
    /// result.
    /// </summary>
    sealed class Twin2 : Logged;
    sealed class Twin1 : Logged;

    [Fact]
    public void Systems_of_an_assembly_are_created_in_order_of_their_names() => InWorld(world =>
    {
        world.AddSystems(typeof(SystemTests).Assembly);
        // The index of a system's own entity shows which of the two was created first.
        Assert.True(world.ExistingSystem<Twin1>().Self.Index < world.ExistingSystem<Twin2>().Self.Index);
    });

    [Before<Loop2>] sealed class Loop1 : Logged;
    [Before<Loop1>] sealed class Loop2 : Logged;

    [Fact]
    public void A_circular_order_is_an_error_that_names_the_systems() => InWorld(world =>
    {
        world.System<Loop1>();
        world.System<Loop2>();
        // Creating the two systems succeeds. The circle is only reported when the update needs
        // their order.
        Assert.Contains("Loop1", Assert.Throws<InvalidOperationException>(() => world.Update(0)).Message);
    });

    sealed class OnlyWhileSelected : GameSystem
    {
        protected override void OnCreate()
        {
            s_log.Add("create");
            RunWhile<Selected>();
            // Both conditions must hold: a Selected has to exist, and this query must not be
            // empty. A disabled Height doesn't count for All.
            RunWhileAny(World.Query().All<Height>().Build());
            World.Add(Self, new Speed { value = 4 });
        }

        protected override void OnStartRunning() => s_log.Add("start");
        protected override void OnUpdate() => s_log.Add("update");
        protected override void OnStopRunning() => s_log.Add("stop");
        protected override void OnDestroy() => s_log.Add("destroy");
    }

    [Fact]
    public void A_system_only_runs_while_its_required_components_exist() => InWorld(world =>
    {
        var system = world.System<OnlyWhileSelected>();
        Assert.Equal(4, world.Singleton<Speed>().value);
        Assert.True(world.Query().All<Speed>().Build().IsEmpty); // queries skip the entities of systems
        // Nothing meets the conditions yet, so this update adds nothing to the log after "create".
        world.Update(0.5f);
        Entity entity = world.Create(world.Archetype(typeof(Selected), typeof(Height)));
        world.Update(0.5f);
        uint version = system.LastUpdateVersion;
        // Disabling the only Height empties the query. The next update stops the system and leaves
        // its version unchanged.
        world.SetEnabled<Height>(entity, false);
        world.Update(0.5f);
        Assert.Equal(version, system.LastUpdateVersion);
        world.SetEnabled<Height>(entity, true);
        world.Update(0.5f);
        Assert.True(system.LastUpdateVersion > version);
        // Four updates of 0.5 make 2, including those in which the system didn't run.
        Assert.Equal(2, world.ElapsedTime);
        // Disposes the world here, so that the last "stop" and "destroy" are logged before the
        // comparison. InWorld disposes it once more afterwards, which must do no harm.
        world.Dispose();
        Assert.Equal(["create", "start", "update", "stop", "start", "update", "stop", "destroy"], s_log);
    });

    struct SlowJob : IJob
    {
        /// <summary>
        /// Takes long enough that the job is normally still running when the test disposes the
        /// world.
        /// </summary>
        public void Execute() => Thread.Sleep(20);
    }

    sealed class Owner : GameSystem
    {
        JobHandle _job;

        /// <summary>
        /// The handle is only kept in the field and isn't assigned to Dependency. OnDestroy uses it
        /// to see whether the job has ended.
        /// </summary>
        protected override void OnUpdate() => _job = new SlowJob().Schedule();
        protected override void OnDestroy() => s_log.Add(_job.IsCompleted ? "free" : "freed too early");
    }

    [Fact]
    public void Systems_are_destroyed_after_their_jobs_have_ended() => InWorld(world =>
    {
        world.System<Owner>();
        world.Update(0.5f);
        world.Dispose();
        Assert.Equal(["free"], s_log);
    });

    sealed class Faulty : GameSystem
    {
        protected override void OnUpdate()
        {
            // The job is scheduled before the exception, so it still has to run.
            World.Query().All<Speed>().Build().ScheduleParallel(new Double());
            throw new InvalidOperationException("a system's fault");
        }
    }

    sealed class FaultyJob : GameSystem
    {
        protected override void OnUpdate() => Dependency = World.Query().All<Speed>().Build().Schedule(new Double { fails = true });
    }

    struct Double : IChunkJob
    {
        public bool fails;

        public void Execute(in Chunk chunk)
        {
            // Throws before the loop, so a failing job changes no values.
            if (fails) throw new InvalidOperationException("a job's fault");
            foreach (int i in chunk) chunk.Write<Speed>()[i].value *= 2;
        }
    }

    [Fact]
    public void A_failing_system_or_job_is_logged_and_the_others_run() => InWorld(world =>
    {
        world.System<Faulty>();
        world.System<FaultyJob>();
        world.System<Walk>();
        Entity entity = world.Create();
        world.Add(entity, new Speed { value = 3 });
        // Has to exist before the update, to collect the lines that are logged during it.
        using var lines = new LogLines();
        world.Update(0);
        // The job of Faulty doubles 3 to 6. The job of FaultyJob fails before it writes, so the
        // value isn't doubled a second time.
        Assert.Equal(6, world.Get<Speed>(entity).value);
        Assert.Equal(["Walk"], s_log);
        Assert.Contains(lines, line => line.Contains("a system's fault"));
        Assert.Contains(lines, line => line.Contains("a job's fault"));
    });

    [OnRequest] sealed class Hesitant : GameSystem
    {
        protected override void OnCreate()
        {
            // Added before the possible failure. If the entity of a failed attempt remained, there
            // would be two entities with Selected after the second attempt.
            World.Add<Selected>(Self);
            if (World.HasSingleton<Speed>()) return;
            // This ordinary entity outlives the failed attempt. The next attempt finds its Speed
            // and returns before the exception.
            World.Add<Speed>(World.Create());
            throw new InvalidOperationException("not yet");
        }
    }

    [Fact]
    public void A_system_whose_creation_failed_can_be_created_later() => InWorld(world =>
    {
        Assert.Throws<InvalidOperationException>(() => world.System<Hesitant>());
        Assert.Equal(world.System<Hesitant>().Self, world.SingletonEntity<Selected>());
    });

    /// <summary>
    /// Runs after the playback of EndSimulation, so it already sees the entities that Spawn
    /// requested for the same frame.
    /// </summary>
    [After<EndSimulation>] sealed class Watch : GameSystem
    {
        protected override void OnUpdate() =>
            s_log.Add($"{World.Query().All<Speed>().Build().Count} {World.Query().All<Selected>().Build().Count}");
    }

    sealed class Spawn : GameSystem
    {
        protected override void OnUpdate()
        {
            CommandBuffer now = World.System<EndSimulation>().CreateBuffer(), next = World.System<BeginSimulation>().CreateBuffer();
            next.Add<Selected>(next.Create());
            now.Add<Speed>(now.Create());
        }
    }

    [Fact]
    public void Commands_are_played_back_at_the_end_of_this_frame_or_the_start_of_the_next() => InWorld(world =>
    {
        world.System<Watch>();
        world.System<Spawn>();
        for (int i = 0; i < 3; i++) world.Update(0);
        // In the first frame, the Speed is created before Watch runs, but the Selected waits for
        // the next frame: "1 0". The second frame starts by creating that Selected and ends with a
        // second Speed: "2 1".
        Assert.Equal(["1 0", "2 1", "3 2"], s_log);
    });

    /// <summary>Keeps 700 entities, each alive for seven frames.</summary>
    sealed class Churn : GameSystem
    {
        Query _all = null!;

        protected override void OnCreate() => _all = World.Query().All<Speed, LocalTransform>().Build();

        protected override void OnUpdate()
        {
            CommandBuffer end = World.System<EndSimulation>().CreateBuffer();
            for (int i = 0; i < 100; i++)
            {
                Entity made = end.Create("made");
                end.Add(made, new LocalTransform());
                end.Add(made, new LocalToWorld());
                // The six visits of Age lower 5 to 4, 3, 2, 1, 0 and -1. The last one records the
                // destruction, which is played back at the start of the following frame. So seven
                // groups of 100 are alive at the end of a frame.
                end.Add(made, new Speed { value = 5 });
                end.Append(made, new Member());
            }
            Dependency = _all.ScheduleParallel(new Age { commands = World.System<BeginSimulation>().CreateBuffer() }, batch: 1);
            // Takes the handle of the previous job as its dependency, so it starts after Age, and
            // the new handle stands for both.
            Dependency = new Square { values = new NativeArray<float>(1000, Allocator.Temporary) }.ScheduleParallel(1000, 100, Dependency);
        }
    }

    struct Age : IChunkJob
    {
        public CommandBuffer commands;

        public void Execute(in Chunk chunk)
        {
            Span<Speed> ages = chunk.Write<Speed>();
            foreach (int i in chunk)
                if (--ages[i].value < 0) commands.Destroy(chunk.Entities[i]);
        }
    }

    struct Square : IParallelJob
    {
        public NativeArray<float> values;

        public void Execute(int index) => values[index] *= values[index];
    }

    [Fact]
    public void A_steady_frame_leaves_no_garbage() => InWorld(world =>
    {
        world.AddSystems();
        world.System<Churn>();
        // Lets the number of entities settle and the reused memory reach its final size before
        // garbage is measured.
        for (int i = 0; i < 100; i++) Frame();
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 100; i++) Frame();
        }));
        // Shows that the measured frames really created and destroyed entities: the count is near
        // 700, neither zero nor ever growing.
        Assert.InRange(world.Everything.Count, 500, 900);

        void Frame()
        {
            world.Update(0.01f);
            // The world is updated directly and not by TestEngine.Frame, so the job system has to
            // be told that the frame is over.
            JobSystem.EndFrame();
        }
    });

    [Fact]
    public void Matrices_depend_on_the_transforms_of_all_parents() => InWorld(world =>
    {
        world.AddSystems();
        Archetype root = world.Archetype(typeof(LocalTransform), typeof(LocalToWorld));
        Archetype child = world.Archetype(typeof(LocalTransform), typeof(LocalToWorld), typeof(Parent));
        Entity top = world.Create(root), middle = world.Create(child), low = world.Create(child), orphan = world.Create(child);
        world.Get<LocalTransform>(top) = new LocalTransform(new Vector3(10, 0, 0), Quaternion.Euler(0, 90, 0), 2);
        world.Get<LocalTransform>(middle) = new LocalTransform(new Vector3(0, 0, 1), Quaternion.identity);
        world.Get<LocalTransform>(low) = new LocalTransform(new Vector3(0, 3, 1), Quaternion.identity, 0.5f);
        world.Get<LocalTransform>(orphan) = new LocalTransform(new Vector3(1, 2, 3), Quaternion.identity);
        // The Parent of orphan keeps its default value, so its matrix has to follow from its own
        // transform alone.
        world.Get<Parent>(middle).Value = top;
        world.Get<Parent>(low).Value = middle;
        world.Update(0);
        // Relative to top, low is at (0, 3, 1) + (0, 0, 1) = (0, 3, 2). The scale 2 makes that (0,
        // 6, 4), the turn by 90 degrees (4, 6, 0), and the position of top (14, 6, 0). The scales
        // give 2 * 1 * 0.5 = 1.
        Assert.Equal(0, Vector3.Distance(new Vector3(14, 6, 0), world.Get<LocalToWorld>(low).Position), 1e-5f);
        Assert.Equal(0, Vector3.Distance(Vector3.right, world.Get<LocalToWorld>(low).Forward), 1e-5f);
        Assert.Equal(1, world.Get<LocalToWorld>(low).Scale(), 1e-5f);
        Assert.Equal(new Vector3(1, 2, 3), world.Get<LocalToWorld>(orphan).Position);
        world.Destroy(middle);
        world.Update(0);
        // After its parent is gone, low keeps its place and doesn't jump to its local position (0,
        // 3, 1).
        Assert.Equal(0, Vector3.Distance(new Vector3(14, 6, 0), world.Get<LocalToWorld>(low).Position), 1e-5f);
    });
}
