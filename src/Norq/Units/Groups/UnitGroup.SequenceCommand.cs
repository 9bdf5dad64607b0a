using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>The entity that holds the group's commands, or none.</summary>
    public struct Sequence : IComponent
    {
        public Entity value;
    }

    public struct SequenceLeader : IComponent
    {
        public Entity value;
    }

    /// <summary>Something that each member does, one after the other.</summary>
    public struct SequenceCommand : IBufferElement
    {
        public enum Command : byte
        {
            FADE, COLOR_FADE, DISSOLVE_FADE, PLAY_EFFECT, WAIT_SECONDS, RANDOMIZE_WAIT_SECONDS, ANIMATION,
        }

        public Command command;
        public Entity e1;
        public Color32 c1, c2;
        public float t1, t2;
        public UnitData.Animation a1;
    }

    /// <summary>How far a member is: the command and the seconds it has taken of its duration.</summary>
    public struct SequenceExecutor : IBufferElement
    {
        public int index;
        public float time, duration;
    }
}
