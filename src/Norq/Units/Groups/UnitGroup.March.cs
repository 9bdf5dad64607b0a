using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>A leader's march. It keeps its values after the arrival. All zero if the last order wasn't a march.</summary>
    public struct March : IComponent
    {
        public Vector3 source, destination;
        /// <summary>Seconds that the whole march takes, and how many of them have passed.</summary>
        public float duration, time;
        public float speed;
        public NavStatus status;
        /// <summary>Index of the next corner of the path; 0 while the path is being searched.</summary>
        public int waypoint;

        public readonly bool IsFinished => duration <= time;
        public readonly bool IsReady => waypoint > 0;
        public readonly bool IsRunning => IsReady && !IsFinished;
    }

    /// <summary>A corner of the path, and the seconds from the start of the march until the leader reaches it.</summary>
    public struct MarchPathCorner : IBufferElement
    {
        public Vector3 value;
        public float duration;
    }
}
