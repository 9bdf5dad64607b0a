/*
 * Checks the life of scene objects that belong to entities, from creation or reuse to their return
 * to the pool, and then the order in which state machines enter, update and leave their states.
 * The scene object tests call Start, spawn entities from a template and run frames, since scene
 * objects appear and vanish some frames after their entities. Glow counts the enabled objects in a
 * static field, and its callback lets a test act in the middle of an activation. The state machine
 * tests need no scene objects: each has its own world, updates it by hand and reads the components
 * afterwards.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Entities;

/// <summary>Counts its enabled instances.</summary>
[Stored]
public sealed partial class Glow : Component
{
    /// <summary>
    /// Static, so it would carry over from one test to the next if Start didn't reset it.
    /// </summary>
    internal static int count;
    /// <summary>Called with the number of enabled instances.</summary>
    internal static Action<int>? onEnable;

    /// <summary>
    /// The argument is evaluated only if there is a callback. With a null callback, count wouldn't
    /// go up, yet OnDisable would still lower it, which is why Start sets an empty callback.
    /// </summary>
    protected override void OnEnable() => onEnable?.Invoke(++count);
    protected override void OnDisable() => count--;
}

/// <summary>Tests entities: the scene objects that follow them, and their state machines.</summary>
public class BodyTests
{
    /// <summary>
    /// Prepares the default world and the pool. Must run before a test creates a Glow, because it
    /// sets the count to 0.
    /// </summary>
    static World Start()
    {
        Framework.InitializeEntities();
        (Glow.count, Glow.onEnable) = (0, static _ => { });
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        return Framework.DefaultWorld;
    }

    /// <summary>
    /// Creates an entity that is turned by 90 degrees and has a scale of 2. With a parent, the
    /// position is relative to that parent. The scene object isn't there yet when this returns.
    /// </summary>
    static Entity Spawn(World world, Entity template, Vector3 at, bool once = false, Entity parent = default)
    {
        CommandBuffer commands = world.Commands();
        Entity entity = TemplateEntitySystem.Instantiate(commands, template, at, Quaternion.Euler(0, 90, 0), 2, once);
        if (parent != Entity.Null) commands.Add(entity, new Parent { Value = parent });
        commands.Playback();
        commands.Dispose();
        // Takes the last match as the new entity, which relies on the query listing the newest
        // entity last.
        return world.Query().All<TemplateEntitySystem.TemplateEntity>().Build().ToEntities(Allocator.Temporary).AsSpan()[^1];
    }

    static void Frames(int count)
    {
        for (int i = 0; i < count; i++) TestEngine.Frame();
    }

    static int Bodies => Glow.count;

    [Fact]
    public void A_scene_object_follows_its_entity_and_returns_to_the_pool() => TestEngine.Run(() =>
    {
        World world = Start();
        var lamp = new SceneObject("lamp", typeof(Glow));
        // Creating the lamp enables its Glow, and this disables it again, so Bodies counts just
        // the instances made from it.
        lamp.SetActive(false);
        Entity template = TemplateEntitySystem.GetEntity(world, lamp);
        // A template has one entity however often it is asked for, and null gives the null entity.
        Assert.Equal((template, Entity.Null), (TemplateEntitySystem.GetEntity(world, lamp), TemplateEntitySystem.GetEntity(world, null)));

        Entity entity = Spawn(world, template, new Vector3(1, 2, 3));
        Assert.False(TemplateEntitySystem.TryGetInstance(world, entity, out _));
        Frames(4);
        Assert.True(TemplateEntitySystem.TryGetInstance(world, entity, out SceneObject? body));
        // The entity's scale of 2 doesn't reach its scene object.
        Assert.Equal((new Vector3(1, 2, 3), Vector3.one), (body.transform.position, body.transform.localScale));
        world.Set(entity, new LocalTransform(new Vector3(7, 0, 0), Quaternion.identity));
        Frames(1);
        Assert.Equal((new Vector3(7, 0, 0), Quaternion.identity), (body.transform.position, body.transform.rotation));

        world.Destroy(entity);
        Frames(2);
        Assert.Equal((0, false), (Bodies, world.Exists(entity)));
        Entity next = Spawn(world, template, Vector3.zero);
        Frames(1); // one frame is enough, because the scene object comes from the pool
        // The same scene object as before proves that it was reused, not created again.
        Assert.Same(body, TemplateEntitySystem.GetInstance(world, next));

        Entity child = Spawn(world, template, Vector3.up, parent: next);
        Frames(4);
        SceneObject below = TemplateEntitySystem.GetInstance(world, child)!;
        world.Set(next, new LocalTransform(new Vector3(50, 0, 0), Quaternion.identity));
        Frames(2);
        // The child entity moves along with its parent, but its scene object stays where it was created.
        Assert.Equal((50f, 0f), (body.transform.position.x, MathF.Round(below.transform.position.x, 4)));
    });

    /// <summary>
    /// The expected points lie one unit in front of each object. The root at x = 10 faces +x, which
    /// gives (11, 0). The child's offset of 3 is doubled and turned by its parent, which puts it at
    /// x = 16. With both rotations it faces -z, which gives (16, -1). An object that woke before it
    /// was placed would report another point.
    /// </summary>
    [Fact]
    public void Scene_objects_are_activated_at_the_positions_of_their_entities() => TestEngine.Run(() =>
    {
        World world = Start();
        SceneObject obstacle = SceneObject.CreateTemplate("obstacle");
        obstacle.AddComponent<Terrain.Sleeper>();
        Entity template = TemplateEntitySystem.GetEntity(world, obstacle);
        for (int use = 0; use < 2; use++) // scene objects are created in the first round, and come from the pool in the second
        {
            // The list is static, so the points of the previous round must go first.
            Terrain.Sleeper.woken.Clear();
            Entity root = Spawn(world, template, new Vector3(10, 0, 0));
            Spawn(world, template, new Vector3(0, 0, 3), parent: root);
            Frames(3);
            Assert.Equal([(11, 0), (16, -1)],
                Terrain.Sleeper.woken.Select(static point => ((int)MathF.Round(point.x), (int)MathF.Round(point.z))).Order());
            foreach (Entity entity in world.Query().All<TemplateEntitySystem.TemplateEntity>().Build().ToEntities(Allocator.Temporary))
                world.Destroy(entity);
            Frames(2);
            // The next round depends on this: without free objects it would test creation again.
            Assert.True(SceneObjectPool.HasFree(obstacle));
        }
    });

    /// <summary>
    /// The entity is destroyed before any frame, after one frame, when its scene object isn't
    /// active yet, or after four, when it is.
    /// </summary>
    [Theory]
    [InlineData(0, false)]
    [InlineData(0, true)]
    [InlineData(1, true)]
    [InlineData(4, true)]
    public void A_destroyed_entity_leaves_nothing_behind(int framesLater, bool once) => TestEngine.Run(() =>
    {
        World world = Start();
        var lamp = new SceneObject("lamp", typeof(Glow));
        lamp.SetActive(false);
        int woken = 0;
        // Set after the lamp was created, so the lamp's own activation isn't counted.
        Glow.onEnable = _ => woken++;
        Entity entity = Spawn(world, TemplateEntitySystem.GetEntity(world, lamp), Vector3.zero, once);
        Frames(framesLater);
        world.Destroy(entity);
        Frames(5);
        Assert.Equal(framesLater == 4 ? 1 : 0, woken); // scene objects aren't activated for destroyed entities
        Assert.Equal((0, false, true), (Bodies, world.Exists(entity), world.Query().All<LocalToWorld>().Build().IsEmpty));
        Assert.Empty(world.Query().All<TemplateEntitySystem.TemplateInstance>().Build().ToEntities(Allocator.Temporary).AsSpan().ToArray());
        // A scene object that was spawned with once isn't kept for reuse.
        if (framesLater == 4) Assert.False(SceneObjectPool.HasFree(lamp));
    });

    /// <summary>
    /// When the number of enabled objects reaches waking, the callback destroys the entity with the
    /// index ended. So the victim can be the first entity or one further on, while the other
    /// activations are still under way.
    /// </summary>
    [Theory]
    [InlineData(1, 0)]
    [InlineData(1, 1)]
    [InlineData(2, 0)]
    public void A_scene_object_can_destroy_any_entity_when_it_is_enabled(int waking, int ended) => TestEngine.Run(() =>
    {
        World world = Start();
        var lamp = new SceneObject("lamp", typeof(Glow));
        lamp.SetActive(false);
        Entity template = TemplateEntitySystem.GetEntity(world, lamp);
        Entity[] Three() => [.. Enumerable.Range(0, 3).Select(i => Spawn(world, template, new Vector3(i, 0, 0)))];
        // These three entities exist to fill the pool, and are destroyed again before the actual
        // test.
        Entity[] before = Three();
        Frames(5);
        foreach (Entity entity in before) world.Destroy(entity);
        Frames(2);
        // Starts after the preparation, so the count covers the activations under test.
        using var lines = new LogLines();
        Entity[] all = Three(); // the new entities get their scene objects from the pool
        Glow.onEnable = count =>
        {
            if (count == waking) world.Destroy(all[ended]);
        };
        Frames(3);
        // Two of three scene objects remain, and destroying an entity during an activation logs
        // nothing.
        Assert.Equal((2, 0), (Bodies, lines.Count()));
    });

    [Fact]
    public void A_scene_object_can_destroy_an_entity_whose_scene_object_is_being_created() => TestEngine.Run(() =>
    {
        World world = Start();
        var lamp = new SceneObject("lamp", typeof(Glow));
        lamp.SetActive(false);
        Entity template = TemplateEntitySystem.GetEntity(world, lamp);
        Entity before = Spawn(world, template, Vector3.zero);
        Frames(5);
        world.Destroy(before);
        Frames(2);
        var torch = new SceneObject("torch", typeof(Glow)); // active, so its own Glow is counted, too: as number 1
        Entity making = Spawn(world, TemplateEntitySystem.GetEntity(world, torch), Vector3.zero);
        Spawn(world, template, Vector3.zero); // this entity gets its scene object from the pool
        Glow.onEnable = count =>
        {
            // Number 2 is the pooled lamp. It is enabled while the scene object for making is
            // still being created.
            if (count == 2) world.Destroy(making);
        };
        Frames(5);
        // The torch itself and the pooled lamp. A third would be a scene object whose entity no
        // longer exists.
        Assert.Equal(2, Bodies);
    });

    [Fact]
    public void A_destroyed_template_leaves_no_scene_objects() => TestEngine.Run(() =>
    {
        World world = Start();
        var lamp = new SceneObject("lamp", typeof(Glow));
        lamp.SetActive(false);
        Entity template = TemplateEntitySystem.GetEntity(world, lamp), entity = Spawn(world, template, Vector3.zero);
        // One frame starts the work on the scene object but doesn't finish it, so the template
        // disappears in between.
        Frames(1);
        Object.DestroyNow(lamp);
        Frames(4);
        // The template's entity goes with the template. The spawned entity stays and keeps its
        // TemplateInstance, but that has no scene object.
        Assert.Equal((0, false, true), (Bodies, world.Exists(template), world.Has<TemplateEntitySystem.TemplateInstance>(entity)));
        Assert.Null(TemplateEntitySystem.GetInstance(world, entity));
    });

    [Fact]
    public void Linked_transforms_follow_their_entities_until_unlinked() => TestEngine.Run(() =>
    {
        World world = Start();
        (Entity entity, Transform body)[] all = [.. Enumerable.Range(0, 200).Select(i =>
        {
            Entity entity = world.Create(world.Archetype(typeof(LocalTransform)));
            world.Set(entity, new LocalTransform(new Vector3(i, 0, 0), Quaternion.identity));
            Transform body = new SceneObject($"{i}", typeof(Glow)).transform;
            world.Add(entity, new CompanionLink { transform = body });
            // Ties the life of the scene object to the entity. The other entities leave theirs
            // behind when they are destroyed.
            if (i == 0) world.Add(entity, new CompanionLifetime { value = true });
            return (entity, body);
        })];
        Frames(2);
        // Each name is the x position that was given to the entity, so a mix-up of links would
        // show.
        Assert.All(all, static one => Assert.Equal(one.body.name, $"{one.body.position.x}"));
        world.Remove<CompanionLink>(all[5].entity);
        world.Destroy(all[0].entity);
        world.Destroy(all[1].entity);
        // This entity is linked and destroyed without a frame in between. Its scene object must
        // survive in spite of the CompanionLifetime, and is part of the 199 below.
        Entity early = world.Create();
        world.Add(early, new CompanionLink { transform = all[2].body });
        world.Add(early, new CompanionLifetime { value = true });
        world.Destroy(early);
        Frames(1);
        Assert.False(world.Exists(early) || world.Exists(all[0].entity));
        // Moves the unlinked entity to the origin. Its former scene object must stay at 5.
        world.Set(all[5].entity, default(LocalTransform));
        Frames(1);
        Assert.Equal((5f, 199), (all[5].body.position.x, Bodies)); // only the first scene object was destroyed with its entity
    });

    /// <summary>
    /// Both properties hold component indices from World.IndexOf: the state to be in, and the one
    /// to go to when a state has finished.
    /// </summary>
    struct Machine : IStateMachine
    {
        public int entrance { get; set; }
        public int state { get; set; }
    }

    /// <summary>
    /// Records which state is being processed. It trails the machine's own state by one update.
    /// </summary>
    struct Progress : IStateMachineData
    {
        public int state { get; set; }
        public int transition { get; set; }
    }

    /// <summary>
    /// Counts the calls of the processor, so a test can compare the numbers after each update.
    /// </summary>
    struct Sleep : IState
    {
        public int entered, updated, left;
    }

    struct Sleeper : IStateProcessor<Sleep, Machine>
    {
        public readonly void OnBeforeChunkIteration(in Chunk chunk, int chunkIndex) { }

        public readonly Status OnEnter(ref Machine machine, ref Sleep state, int index, int firstEntityIndex)
        {
            state.entered++;
            return Status.RUNNING;
        }

        public readonly Status OnUpdate(ref Machine machine, ref Sleep state, int index, int firstEntityIndex)
        {
            state.updated++;
            // Leaves the state by changing the machine, while the status is still RUNNING. This
            // way the exit can't come from a finished status.
            if (state.updated == 2) machine.state = 999;
            return Status.RUNNING;
        }

        public readonly void OnExit(ref Sleep state, int index) => state.left++;
    }

    /// <summary>
    /// The tests ask for this system by name with world.System, after AddSystems.
    /// </summary>
    [OnRequest]
    sealed class SleepSystem : IStateProcessSystem<Sleep, Machine, Progress, Sleeper>
    {
        protected override Sleeper CreateStateProcessor() => new();
    }

    struct Blink : IState;

    struct Blinker : IStateProcessor<Blink, Machine>
    {
        public readonly void OnBeforeChunkIteration(in Chunk chunk, int chunkIndex) { }
        public readonly Status OnEnter(ref Machine machine, ref Blink state, int index, int firstEntityIndex) => Status.SUCCESS;
        /// <summary>
        /// Throws to make the test fail if a state is updated although it has already finished on
        /// entering.
        /// </summary>
        public readonly Status OnUpdate(ref Machine machine, ref Blink state, int index, int firstEntityIndex) =>
            throw new InvalidOperationException("The state had already finished in OnEnter");
        public readonly void OnExit(ref Blink state, int index) { }
    }

    [OnRequest]
    sealed class BlinkSystem : IStateProcessSystem<Blink, Machine, Progress, Blinker>
    {
        protected override Blinker CreateStateProcessor() => new();
    }

    [Fact]
    public void A_finished_state_leads_back_to_the_entrance() => TestEngine.Run(() =>
    {
        using var world = new World("states");
        world.AddSystems();
        world.System<BlinkSystem>();
        Entity entity = world.Create(world.Archetype(typeof(Machine), typeof(Progress), typeof(Blink)));
        // The machine starts in Blink. Sleep serves just as the index to return to: the entity has
        // no Sleep component, and no system for it is requested.
        world.Set(entity, new Machine { entrance = World.IndexOf<Sleep>(), state = World.IndexOf<Blink>() });
        world.Update(0.1f);
        // Blink finishes in the first update, which sends the machine to its entrance, while
        // Progress still names Blink. The second update brings Progress up to date.
        Assert.Equal((World.IndexOf<Sleep>(), World.IndexOf<Blink>()), (world.Get<Machine>(entity).state, world.Get<Progress>(entity).state));
        world.Update(0.1f);
        Assert.Equal((World.IndexOf<Sleep>(), 0), (world.Get<Progress>(entity).state, world.Get<Progress>(entity).transition));
    });

    [Fact]
    public void A_state_is_exited_one_update_after_the_machine_has_left_it() => TestEngine.Run(() =>
    {
        using var world = new World("states");
        world.AddSystems();
        world.System<SleepSystem>();
        Entity entity = world.Create(world.Archetype(typeof(Machine), typeof(Progress), typeof(Sleep)));
        // The state isn't set, so the machine has to find its way to Sleep through the entrance.
        world.Set(entity, new Machine { entrance = World.IndexOf<Sleep>() });
        (int, int, int)[] seen = [.. Enumerable.Range(0, 4).Select(_ =>
        {
            world.Update(0.1f);
            Sleep state = world.Get<Sleep>(entity);
            return (state.entered, state.updated, state.left);
        })];
        // The first update both enters and updates the state. The second update changes the
        // machine's state, the third one calls OnExit, and the fourth shows that the exit isn't
        // repeated and that Sleep isn't entered again.
        Assert.Equal([(1, 1, 0), (1, 2, 0), (1, 2, 1), (1, 2, 1)], seen);
    });
}
