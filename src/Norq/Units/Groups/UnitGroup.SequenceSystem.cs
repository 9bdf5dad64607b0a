/*
 * Runs command sequences in a job over the sequence entities. Each frame, Execute lines up the
 * executors with the leader's placements, Advance takes each member through its commands, and
 * Apply writes their effect to the member's components. When no member has commands left to run,
 * the buffers are emptied, and the next update destroys the entity if it is still empty. Finish
 * doesn't wait for the job: it uses the same Apply to set the end values of the fades, then clears
 * the sequence.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Makes members carry out their group's command sequence.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class SequenceSystem : GameSystem
    {
        Query _sequences = null!;
        EndSimulation _end = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _end = World.System<EndSimulation>();
            _sequences = World.Query().All<SequenceLeader, SequenceCommand, SequenceExecutor>().Build();
            RunWhileAny(_sequences);
        }

        /// <summary>On a single worker, because it writes to members in any chunk.</summary>
        protected override void OnUpdate() => Dependency = _sequences.Schedule(new CarryOut
        {
            entities = World.Entities, commands = _end.CreateBuffer(),
            randoms = World.Singleton<GlobalThreadRandom>().Value, deltaTime = DeltaTime,
        });

        /// <summary>Ends the group's sequence, and gives its members the look that they would have after all its commands.</summary>
        internal static void Finish(World world, Entity leader)
        {
            if (!world.TryGet(leader, out Sequence sequence) || !world.Has<SequenceCommand>(sequence.value)) return;
            // Only the entities are set, which is enough for fades. An effect would need the
            // command buffer, so the filter in the loop must keep it out.
            var job = new CarryOut { entities = world.Entities };
            // The fades are applied in order, so later ones overwrite earlier ones: 1 to 0 and
            // then 0 to 1 leaves the member opaque. The infinite time makes the progress 1 for any
            // duration.
            foreach (ref Placement slot in world.Buffer<Placement>(leader))
                foreach (ref SequenceCommand step in world.Buffer<SequenceCommand>(sequence.value))
                    if (slot.IsAliveCommonDynamicUnit && step.command <= SequenceCommand.Command.DISSOLVE_FADE)
                        job.Apply(step, float.PositiveInfinity, slot.member, leader);
            SequenceClear(world, leader);
        }

        struct CarryOut : IChunkJob
        {
            public EntityRows entities;
            public CommandBuffer commands;
            public ThreadRandom randoms;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<SequenceLeader> leaders = chunk.Read<SequenceLeader>();
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                {
                    Buffer<SequenceCommand> steps = chunk.Buffer<SequenceCommand>(i);
                    EntityRow leader = entities[leaders[i].value];
                    if (steps.Length == 0 || !leader.TryGet(out Buffer<Placement> placements))
                    {
                        // The sequence is only destroyed later in the frame. The group's reference to it is cleared now, so that new
                        // commands aren't added to the old sequence.
                        if (leader.Has<Sequence>()) leader.Get<Sequence>().value = Entity.Null;
                        commands.Destroy(ids[i]);
                        continue;
                    }
                    Buffer<SequenceExecutor> executors = chunk.Buffer<SequenceExecutor>(i);
                    bool isRunning = false;
                    for (int k = 0; k < placements.Length; k++)
                    {
                        AlignExecutor(executors, k, placements[k].member);
                        // Set anew in each frame, so a member that dies or is done loses the flag.
                        // A member that is done keeps its executor, and goes on if commands are
                        // added while others still run.
                        placements[k].HasSequence = placements[k].IsAliveCommonDynamicUnit && executors[k].index < steps.Length;
                        if (!placements[k].HasSequence) continue;
                        isRunning = true;
                        Advance(ref executors[k], steps, placements[k].member, leaders[i].value, ref random);
                    }
                    // Only empties the buffers. If new commands arrive before the next update, the
                    // entity is used again, and members start at index 0.
                    if (!isRunning) EndSequence(steps, executors, placements);
                }
            }

            /// <summary>
            /// Puts the member's <see cref="SequenceExecutor"/> at the given index. This keeps the executors in the order of the group's
            /// placements, which are sometimes sorted or removed.
            /// </summary>
            static void AlignExecutor(Buffer<SequenceExecutor> executors, int index, Entity member)
            {
                // Elements before the index already belong to earlier placements, because Execute
                // goes through them in ascending order. Example: with executors A, B, C and
                // placements A, C, index 1 finds C at 2 and swaps it, which gives A, C, B. The
                // unused B stays behind the others.
                int current = index;
                while (current < executors.Length && executors[current].member != member) current++;
                // A member without an executor starts at the first command. SequenceSkip prevents
                // this by adding one in advance.
                if (current == executors.Length) executors.Add(new SequenceExecutor { member = member });
                if (current != index) (executors[index], executors[current]) = (executors[current], executors[index]);
            }

            /// <summary>Runs a member's current command. When that is done, continues with the next one in the same frame.</summary>
            readonly void Advance(ref SequenceExecutor executor, Buffer<SequenceCommand> steps, Entity member, Entity leader,
                ref RandomState random)
            {
                // Each command starts at time 0; what the last one overran is dropped. Example: at
                // 0.4 s per frame, a fade of 1 s is applied at 0, 0.4, 0.8 and 1.2 s, and the next
                // command begins in that last frame.
                for (; executor.index < steps.Length; executor = new SequenceExecutor { member = member, index = executor.index + 1 })
                {
                    ref SequenceCommand step = ref steps[executor.index];
                    if (executor.duration <= 0) executor.duration = step.GetDuration(ref random);
                    // Comes before the time check, so that a fade reaches its end value and a
                    // command without duration still happens once.
                    Apply(step, executor.time, member, leader);
                    if (executor.duration > executor.time) break;
                }
                executor.time += deltaTime;
            }

            internal readonly void Apply(in SequenceCommand step, float time, Entity member, Entity leader)
            {
                EntityRow unit = entities[member];
                // A fade of 0 s gets its end value at once, without a division by 0. Waits have no
                // case below, because they only take time.
                float progress = step.t1 > 0 ? Math.Min(time / step.t1, 1) : 1;
                switch (step.command)
                {
                    case SequenceCommand.Command.FADE:
                        SequenceCommand.FadeCommand fade = step.ToFadeCommand();
                        if (unit.Has<GPUAnimationColor>())
                            unit.Get<GPUAnimationColor>().value.a = (byte)(Mix(fade.from, fade.to, progress) * 255);
                        break;
                    case SequenceCommand.Command.COLOR_FADE:
                        (Color32 from, Color32 to, _) = step.ToColorFadeCommand();
                        // Sets the alpha too, and so replaces the result of an earlier FADE. The
                        // casts drop fractions: 125.5 is stored as 125.
                        if (unit.Has<GPUAnimationColor>())
                            unit.Get<GPUAnimationColor>().value = new Color32(
                                (byte)Mix(from.r, to.r, progress), (byte)Mix(from.g, to.g, progress),
                                (byte)Mix(from.b, to.b, progress), (byte)Mix(from.a, to.a, progress));
                        break;
                    case SequenceCommand.Command.DISSOLVE_FADE:
                        SequenceCommand.DissolveFadeCommand dissolve = step.ToDissolveFadeCommand();
                        if (unit.Has<GPUAnimationTransition>())
                            unit.Get<GPUAnimationTransition>().dissolve = Mix(dissolve.from, dissolve.to, progress);
                        break;
                    case SequenceCommand.Command.PLAY_EFFECT:
                        if (!unit.TryGet(out LocalTransform memberPose) || !entities[leader].TryGet(out LocalTransform leaderPose)) break;
                        (Entity effect, float lifetime) = step.ToPlayEffectCommand();
                        // Only recorded here; the effect comes into being when the command buffer
                        // is played back. It takes its place and scale from the member, but its
                        // rotation from the leader.
                        Entity fx = OneShotEffectSystem.Play(commands, effect, memberPose.Position, leaderPose.Rotation, memberPose.Scale);
                        OneShotEffectSystem.WithLifetime(commands, fx, lifetime);
                        break;
                    case SequenceCommand.Command.ANIMATION:
                        // Takes no time in the sequence: the next command starts in the same frame
                        // unless a wait comes between.
                        Unit.Play(entities, member, step.ToAnimationCommand().animation, UnitData.AnimationMode.ONCE);
                        break;
                }
            }

            /// <summary>
            /// At the end, returns exactly the end value: otherwise, a rounding error could stop a fade one shade before it.
            /// </summary>
            static float Mix(float from, float to, float progress) => progress < 1 ? from + (to - from) * progress : to;
        }
    }
}
