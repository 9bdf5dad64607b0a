/*
 * Stores the commands of a group's sequence and each member's progress through them. One flat
 * struct serves all kinds of command, so that a single buffer can hold them: a Create method packs
 * its arguments into shared fields, and the To method of the same kind must unpack them from the
 * same fields. The sequence is an entity of its own; Sequence and SequenceLeader link it and the
 * leader in both directions.
 */
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>The entity with the group's command sequence; the null entity if none.</summary>
    public struct Sequence : IComponent
    {
        public Entity value;
    }

    public struct SequenceLeader : IComponent
    {
        /// <summary>
        /// The job runs over sequences, and finds the members through this leader's placements.
        /// </summary>
        public Entity value;
    }

    /// <summary>A command in a sequence that a group's members carry out. Fields that the command doesn't use stay zero.</summary>
    public struct SequenceCommand : IBufferElement
    {
        /// <summary>
        /// The fades must stay first: SequenceSystem.Finish takes each value up to DISSOLVE_FADE
        /// for a fade whose end value it can apply.
        /// </summary>
        public enum Command : byte
        {
            FADE, COLOR_FADE, DISSOLVE_FADE, PLAY_EFFECT, WAIT_SECONDS, RANDOMIZE_WAIT_SECONDS, ANIMATION,
        }

        public readonly record struct FadeCommand(float from, float to, float duration);
        public readonly record struct ColorFadeCommand(Color32 from, Color32 to, float duration);
        public readonly record struct DissolveFadeCommand(float from, float to, float duration);
        public readonly record struct PlayEffectCommand(Entity effect, float lifetime);
        public readonly record struct WaitSecondsCommand(float duration);
        public readonly record struct RandomizeWaitSecondsCommand(float min, float max);
        public readonly record struct AnimationCommand(UnitData.Animation animation);

        public Command command;
        public Entity e1;
        public Color32 c1, c2;
        /// <summary>
        /// t1 is a duration, an effect's lifetime or the shortest random wait; only the random wait
        /// uses t2, as its upper limit.
        /// </summary>
        public float t1, t2;
        public UnitData.Animation a1;

        /// <summary>
        /// The opacities go into the alpha bytes of c1 and c2, so they are kept in steps of 1/255.
        /// </summary>
        public static SequenceCommand CreateFadeCommand(float from, float to, float duration) =>
            new() { command = Command.FADE, c1 = Alpha(from), c2 = Alpha(to), t1 = duration };
        public static SequenceCommand CreateColorFadeCommand(Color32 from, Color32 to, float duration) =>
            new() { command = Command.COLOR_FADE, c1 = from, c2 = to, t1 = duration };
        public static SequenceCommand CreateDissolveFadeCommand(float from, float to, float duration) =>
            new() { command = Command.DISSOLVE_FADE, c1 = Alpha(from), c2 = Alpha(to), t1 = duration };
        public static SequenceCommand CreatePlayEffectCommand(Entity effect, float lifetime) =>
            new() { command = Command.PLAY_EFFECT, e1 = effect, t1 = lifetime };
        public static SequenceCommand CreateWaitSecondsCommand(float duration) =>
            new() { command = Command.WAIT_SECONDS, t1 = duration };
        public static SequenceCommand CreateRandomizeWaitSecondsCommand(float min, float max) =>
            new() { command = Command.RANDOMIZE_WAIT_SECONDS, t1 = min, t2 = max };
        public static SequenceCommand CreateAnimationCommand(UnitData.Animation animation) =>
            new() { command = Command.ANIMATION, a1 = animation };

        public readonly FadeCommand ToFadeCommand() => new(c1.a / 255f, c2.a / 255f, t1);
        public readonly ColorFadeCommand ToColorFadeCommand() => new(c1, c2, t1);
        public readonly DissolveFadeCommand ToDissolveFadeCommand() => new(c1.a / 255f, c2.a / 255f, t1);
        public readonly PlayEffectCommand ToPlayEffectCommand() => new(e1, t1);
        public readonly WaitSecondsCommand ToWaitSecondsCommand() => new(t1);
        public readonly RandomizeWaitSecondsCommand ToRandomizeWaitSecondsCommand() => new(t1, t2);
        public readonly AnimationCommand ToAnimationCommand() => new(a1);

        /// <summary>Returns the command's duration in seconds. For a random wait, each call returns a new random duration.</summary>
        public readonly float GetDuration(ref RandomState random) => command switch
        {
            Command.FADE or Command.COLOR_FADE or Command.DISSOLVE_FADE or Command.WAIT_SECONDS => t1,
            Command.RANDOMIZE_WAIT_SECONDS => random.NextFloat(t1, t2),
            _ => 0,
        };

        /// <summary>
        /// Needs a value from 0 to 1: 1 gives 255, but 1.2 would give 306, which doesn't fit into a
        /// byte.
        /// </summary>
        static Color32 Alpha(float value) => new(0, 0, 0, (byte)Numbers.ToInt32(value * 255));
    }

    /// <summary>A member's progress: its current command, and how many seconds of the command's duration have passed.</summary>
    public struct SequenceExecutor : IBufferElement
    {
        public Entity member;
        /// <summary>
        /// Equals the number of commands when the member is done, so commands that are added later
        /// continue from there.
        /// </summary>
        public int index;
        /// <summary>
        /// A duration of 0 means that none has been chosen yet for the current command. A random
        /// wait has to be kept here, or it would change in each frame.
        /// </summary>
        public float time, duration;
    }
}
