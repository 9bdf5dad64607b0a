using Engine;
using Engine.Entities;

namespace Norq;

// Command sequences: members carry out the same commands in order, each at its own pace.
public partial struct UnitGroup
{
    /// <summary>
    /// Finds the buffer with the commands of the group's sequence. Creates an empty sequence if the group has none. Returns false if the
    /// entity isn't a group's leader.
    /// </summary>
    public static bool TryGetCommands(World world, Entity leader, out Buffer<SequenceCommand> commands)
    {
        commands = default;
        if (!world.TryGet(leader, out Sequence sequence)) return false;
        if (!world.Has<SequenceCommand>(sequence.value))
        {
            sequence.value = world.Create(world.Archetype(typeof(SequenceLeader), typeof(SequenceCommand), typeof(SequenceExecutor)));
            world.Set(sequence.value, new SequenceLeader { value = leader });
            world.Set(leader, sequence);
        }
        commands = world.Buffer<SequenceCommand>(sequence.value);
        return true;
    }

    /// <summary>Removes all commands, including those that members have begun.</summary>
    public static void SequenceClear(World world, Entity leader)
    {
        if (!world.TryGet(leader, out Sequence sequence) || !world.Has<SequenceCommand>(sequence.value)) return;
        Entity entity = sequence.value;
        EndSequence(world.Buffer<SequenceCommand>(entity), world.Buffer<SequenceExecutor>(entity), world.Buffer<Placement>(leader));
    }

    /// <summary>Makes a member that joins from another group skip the commands that were given so far.</summary>
    internal static void SequenceSkip(World world, Entity leader, Entity member)
    {
        if (!world.TryGet(leader, out Sequence sequence) || !world.Has<SequenceCommand>(sequence.value)) return;
        int done = world.Buffer<SequenceCommand>(sequence.value).Length;
        world.Buffer<SequenceExecutor>(sequence.value).Add(new SequenceExecutor { member = member, index = done });
    }

    static void EndSequence(Buffer<SequenceCommand> commands, Buffer<SequenceExecutor> executors, Buffer<Placement> placements)
    {
        commands.Clear();
        executors.Clear();
        foreach (ref Placement placement in placements) placement.HasSequence = false;
    }

    /// <param name="from">Opacity at the start: 0 to 1.</param>
    /// <param name="duration">Seconds.</param>
    public static void SequenceFade(World world, Entity leader, float from, float to, float duration) =>
        Append(world, leader, SequenceCommand.CreateFadeCommand(from, to, duration));

    public static void SequenceDissolveFade(World world, Entity leader, float from, float to, float duration) =>
        Append(world, leader, SequenceCommand.CreateDissolveFadeCommand(from, to, duration));

    public static void SequenceColorFade(World world, Entity leader, Color from, Color to, float duration) =>
        Append(world, leader, SequenceCommand.CreateColorFadeCommand(from, to, duration));

    /// <param name="template">The effect; null to play nothing.</param>
    /// <param name="lifetime">Seconds for which the effect exists; 0 to play nothing.</param>
    public static void SequencePlayEffect(World world, Entity leader, SceneObject? template, float lifetime)
    {
        Entity effect = TemplateEntitySystem.GetEntity(world, template);
        if (effect != Entity.Null && lifetime > 0) Append(world, leader, SequenceCommand.CreatePlayEffectCommand(effect, lifetime));
    }

    public static void SequenceWaitSeconds(World world, Entity leader, float duration)
    {
        if (duration > 0) Append(world, leader, SequenceCommand.CreateWaitSecondsCommand(duration));
    }

    /// <summary>Each member waits for a random time of its own.</summary>
    public static void SequenceRandomizeWaitSeconds(World world, Entity leader, float min, float max) =>
        Append(world, leader, SequenceCommand.CreateRandomizeWaitSecondsCommand(min, max));

    public static void SequenceAnimation(World world, Entity leader, UnitData.Animation animation) =>
        Append(world, leader, SequenceCommand.CreateAnimationCommand(animation));

    static void Append(World world, Entity leader, in SequenceCommand command)
    {
        if (TryGetCommands(world, leader, out Buffer<SequenceCommand> commands)) commands.Add(command);
    }
}
