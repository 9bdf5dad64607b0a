/*
 * Checks the life of effects: delay, lifetime, visibility, limits per emitter, replacement, and
 * removal. Field holds a world with a template and an emitter; tests record commands through Play
 * or Record, which play them back at once, and then step the world by STEP. Effects take hold only
 * in such an update, so what is recorded between two updates is handled together. Results are read
 * from which entities are alive and how many template instances exist.
 */
using System;
using System.Linq;
using System.Threading;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Tests when effects start, end and replace each other.</summary>
public class EffectTests
{
    /// <summary>
    /// An eighth is exact in binary, so lifetimes that are multiples of it run out in a predictable
    /// frame, without rounding errors.
    /// </summary>
    const float STEP = 0.125f;

    struct Instance : IComponent;

    /// <summary>A template whose instances can be counted, and an entity that emits effects.</summary>
    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly Entity template, emitter;
        readonly Query _instances;

        public Field()
        {
            // Creates the system in this world, so that the updates run it.
            world.System<EffectSystem>();
            template = world.Create(world.Archetype(typeof(Template), typeof(Instance), typeof(LocalTransform), typeof(LocalToWorld)));
            emitter = world.Create(world.Archetype(typeof(LocalTransform), typeof(EffectContainer)));
            // The template itself has an Instance component but no Parent, so requiring both
            // counts only its copies.
            _instances = world.Query().All<Instance, Parent>().Build();
        }

        public int InstanceCount => _instances.Count;

        public Entity Play(Action<CommandBuffer, Entity> with) => Record(commands =>
        {
            Entity fx = EffectSystem.Play(commands, template, Vector3.one, Quaternion.identity, 1);
            with(commands, fx);
            return fx;
        });

        /// <summary>
        /// The entity is obtained while recording and returned after playback, so callers can use
        /// it with the world directly.
        /// </summary>
        public Entity Record(Func<CommandBuffer, Entity> what)
        {
            using CommandBuffer commands = world.Commands();
            Entity made = what(commands);
            commands.Playback();
            return made;
        }

        public bool IsAlive(Entity entity) => world.Everything.Matches(entity);

        /// <summary>
        /// Runs frames and describes each of them: "W" if the effect is delayed, "e" if it is active, "p" if its template has an instance,
        /// and "-" if none of these is true.
        /// </summary>
        public string Watch(Entity fx, int frames) => string.Join(" ", Enumerable.Range(0, frames).Select(_ =>
        {
            world.Update(STEP);
            // Play puts each effect at Vector3.one, so an instance that has not taken over its
            // effect's position is noticed here.
            foreach (Entity instance in _instances.OneByOne()) Assert.Equal(Vector3.one, world.Get<LocalToWorld>(instance).Position);
            string life = !IsAlive(fx) ? "" : world.Has<EffectDelay>(fx) ? "W" : "e";
            return life + (InstanceCount > 0 ? "p" : "") is { Length: > 0 } seen ? seen : "-";
        }));

        public void Dispose() => world.Dispose();
    }

    /// <summary>
    /// In the first case the delay of 0.25 is two frames: the first shows W, and in the second the
    /// effect is already active. The instance follows one frame after the effect becomes active and
    /// goes one frame after the effect, hence the single p. A negative delay acts like none.
    /// </summary>
    [Theory]
    [InlineData(0.25f, 0.375f, "W e ep ep ep p -")]
    [InlineData(0, 0.25f, "e ep p -")]
    [InlineData(-1, 0, "e - -")] // the effect ends before an instance of its template is created
    public void Effects_follow_their_delay_and_lifetime(float delay, float lifetime, string frames) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity fx = field.Play((commands, fx) =>
        {
            EffectSystem.WithDelay(commands, fx, delay);
            EffectSystem.WithLifeTime(commands, fx, lifetime);
        });
        Assert.Equal(frames, field.Watch(fx, frames.Split(' ').Length));
        Assert.False(field.world.Exists(fx));
    });

    [Fact]
    public void Effects_have_an_instance_only_while_visible_but_always_age() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity fx = field.Play((commands, fx) =>
        {
            EffectSystem.WithBounds(commands, fx, default, 2);
            EffectSystem.WithLifeTime(commands, fx, 8 * STEP);
        });
        // The visible radius starts at 0 although the bounds have a radius of 2.
        Assert.Equal((2f, 0f), (field.world.Get<VisibilityBounds>(fx).radius, field.world.Get<VisibilityBounds>(fx).visibleRadius));
        string frames = "";
        foreach (bool isSeen in new[] { false, false, true, true, false, false, true, false })
        {
            field.world.Get<Visibility>(fx).value = isSeen;
            frames += field.Watch(fx, 1) + " ";
        }
        // The lifetime is eight steps, and the effect is gone after eight frames although it was
        // visible in only three of them. Hidden frames therefore count too.
        Assert.Equal("e e ep ep e e ep e - -", frames + field.Watch(fx, 2));
    });

    [Fact]
    public void An_emitter_limits_effects_per_id_and_ends_the_first_in_its_list() => TestEngine.Run(() =>
    {
        using var field = new Field();
        var names = new System.Collections.Generic.Dictionary<Entity, char>();
        string ended = "";
        foreach (char name in "ABCDEFGH")
        {
            // B has an id of its own, so it neither counts towards the limit of four nor is ended
            // by the others.
            Entity next = field.Play((commands, fx) =>
                EffectSystem.WithContainerMulti(commands, fx, field.emitter, name == 'B' ? 3 : 7, 4));
            names[next] = name;
            field.world.Update(STEP);
            field.world.Update(STEP);
            foreach ((Entity fx, char of) in names)
                if (!field.IsAlive(fx) && !ended.Contains(of)) ended += of;
        }
        // F is the fifth effect with id 7 and ends A. The last entry, E, then moves into A's place
        // at the front, so G ends E and not the older C. In the same way, F moves up and is ended
        // by H.
        Assert.Equal("AEF", ended);
        EffectContainer[] kept = field.world.Buffer<EffectContainer>(field.emitter).AsSpan().ToArray();
        // The order shows the moves into the freed first place: E, then F, then G. B, C and D
        // never change their places.
        Assert.Equal("GBCDH", string.Concat(kept.Select(bound => names[bound.fx])));
        field.world.Update(STEP);
        field.world.Update(STEP);
        Assert.Equal(5, field.InstanceCount);
    });

    /// <summary>
    /// Each letter in <paramref name="calls"/> plays an effect: uppercase with a lifetime, lowercase without. All effects share one id.
    /// A dash removes the current effect.
    /// </summary>
    [Theory]
    [InlineData("-A", "A")]
    [InlineData("A-", "")]
    [InlineData("A-b", "b")]
    [InlineData("b-A", "A")]
    [InlineData("Ab", "b")]
    [InlineData("bA", "A")]
    public void The_last_effect_with_an_id_replaces_the_others(string calls, string left) => TestEngine.Run(() =>
    {
        using var field = new Field();
        // For a dash, the result is the entity of the removal request. It must be gone at the end
        // too, or a dash would appear among the survivors.
        Entity Ask(char name) => name == '-'
            ? field.Record(commands => EffectSystem.RemoveFromContainer(commands, field.emitter, 5)) : field.Play((commands, fx) =>
        {
            EffectSystem.WithContainer(commands, fx, field.emitter, 5);
            if (char.IsUpper(name)) EffectSystem.WithLifeTime(commands, fx, 9);
        });
        // This effect is already in the emitter's list when the calls are made, and each sequence
        // of calls has to end it.
        Entity before = Ask('c');
        field.world.Update(STEP);
        // No update runs between these calls, so one update has to settle them by the order in
        // which they were made. For example, "A-" leaves nothing, but "-A" leaves A.
        Entity[] asked = [.. calls.Select(Ask)];
        field.world.Update(STEP);
        field.world.Update(STEP);
        Assert.Equal(left, string.Concat(calls.Where((_, i) => field.IsAlive(asked[i]))));
        Assert.False(field.IsAlive(before));
    });

    struct Strike : IParallelJob
    {
        public CommandBuffer commands;
        public Entity template, emitter;
        public NativeArray<Entity> effects;

        public readonly void Execute(int index)
        {
            if (index == 0) Thread.Sleep(20); // so that the jobs with higher indices play their effects first
            // A readonly method cannot assign through the field's indexer. The local copy refers
            // to the same memory, so the caller sees the entities.
            NativeArray<Entity> made = effects;
            made[index] = EffectSystem.Play(commands, template, Vector3.one, Quaternion.identity, 1);
            EffectSystem.WithContainer(commands, made[index], emitter, 7);
        }
    }

    [Fact]
    public void The_order_of_parallel_jobs_does_not_affect_which_effect_stays() => TestEngine.Run(() =>
    {
        using var field = new Field();
        using CommandBuffer commands = field.world.Commands();
        var effects = new NativeArray<Entity>(8, Allocator.Temporary);
        var strike = new Strike { commands = commands, template = field.template, emitter = field.emitter, effects = effects };
        strike.ScheduleParallel(effects.Length, 1).Complete();
        commands.Playback();
        for (int i = 0; i < 3; i++) field.world.Update(STEP);
        // The effect of the highest index has to stay, although index 0 is delayed and would win
        // if the time of recording decided.
        Assert.Equal([effects[7]], Array.FindAll(effects.AsSpan().ToArray(), field.IsAlive));
    });

    [Fact]
    public void Effects_can_be_removed_by_id_and_end_with_their_emitter() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // The limit of 9 is never reached here, so an effect can end only through removal or the
        // loss of its emitter.
        Entity Bind(int id, float delay, Entity to) => field.Play((commands, fx) =>
        {
            EffectSystem.WithContainerMulti(commands, fx, to, id, 9);
            EffectSystem.WithDelay(commands, fx, delay);
        });
        // Each id has one active effect and one that is still delayed, to check that removal by id
        // reaches both kinds and spares the other id.
        Entity[] bound = [Bind(1, 0, field.emitter), Bind(1, 9, field.emitter), Bind(2, 9, field.emitter), Bind(2, 0, field.emitter)];
        Entity free = field.Play(static (_, _) => { }), lost = Bind(1, 0, free);
        field.world.Update(STEP);
        Entity request = field.Record(commands => EffectSystem.RemoveFromContainer(commands, field.emitter, 1));
        field.world.Update(STEP);
        field.world.Update(STEP);
        // The request is an entity as well and must vanish after it is handled. The effect bound
        // to another effect instead of the emitter ends too.
        Assert.Equal([false, false, true, true, true, false, false],
            new[] { bound[0], bound[1], bound[2], bound[3], free, lost, request }.Select(field.IsAlive));
        Assert.Equal(2, field.world.Buffer<EffectContainer>(field.emitter).Length);

        field.world.Destroy(field.emitter);
        // An effect must end even if its emitter was already destroyed when the effect was created. An effect that is destroyed before its
        // first update must leave no instance behind.
        Entity late = Bind(1, 0, field.emitter), brief = Bind(1, 0, field.emitter);
        field.world.Destroy(brief);
        for (int i = 0; i < 4; i++) field.world.Update(STEP);
        Assert.Equal([false, false, false, false, false],
            new[] { bound[2], bound[3], late, brief, field.emitter }.Select(field.world.Exists));
        // The effect without an emitter is untouched and owns the only instance that is left.
        Assert.Equal((true, 1), (field.IsAlive(free), field.InstanceCount));
    });

    /// <summary>
    /// With steps of 0.125, a lifetime of 0.3 is not used up after two steps (0.25), so the effect
    /// is still there after the third. Even a lifetime of 0 lasts one frame, and so does an effect
    /// out of view, however long its lifetime is.
    /// </summary>
    [Theory]
    [InlineData(0, true, 1)]
    [InlineData(0.3f, true, 3)]
    [InlineData(-1, true, 0)] // an effect without a lifetime stays while it is visible
    [InlineData(9, false, 1)]
    public void One_shot_effects_end_after_their_lifetime_or_out_of_view(float lifetime, bool isSeen, int frames) => TestEngine.Run(() =>
    {
        using var field = new Field();
        // Field creates only EffectSystem, so the system under test has to be added here.
        field.world.System<OneShotEffectSystem>();
        Entity fx = field.Record(commands =>
        {
            Entity fx = OneShotEffectSystem.Play(commands, field.template, Vector3.up, Quaternion.identity, 2);
            OneShotEffectSystem.WithBounds(commands, fx, default, 1);
            if (lifetime >= 0) OneShotEffectSystem.WithLifetime(commands, fx, lifetime);
            return fx;
        });
        LocalTransform pose = field.world.Get<LocalTransform>(fx);
        Assert.Equal((Vector3.up, 2f, true), (pose.Position, pose.Scale, field.world.Get<Visibility>(fx).value));
        field.world.Get<Visibility>(fx).value = isSeen;
        int lived = 0;
        // The limit of 10 ends the loop for an effect that stays; an expected count of 0 stands
        // for this case.
        while (lived < 10 && field.IsAlive(fx))
        {
            field.world.Update(STEP);
            if (field.IsAlive(fx)) lived++;
        }
        Assert.Equal(frames == 0 ? 10 : frames, lived);
    });
}
