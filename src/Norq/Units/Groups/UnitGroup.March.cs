using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>A leader's way. Zero while it stands.</summary>
    public struct March : IComponent
    {
        public Vector3 source, destination;
        /// <summary>Seconds of the whole march, and how many are over.</summary>
        public float duration, time;
        public float speed;
        public NavStatus status;
        /// <summary>The first corner that isn't reached; 0 while the way is looked for.</summary>
        public int waypoint;

        public readonly bool IsFinished => duration <= time;
        public readonly bool IsReady => waypoint > 0;
        public readonly bool IsRunning => IsReady && !IsFinished;
    }

    /// <summary>A corner of the way, and after how many seconds the leader is there.</summary>
    public struct MarchPathCorner : IBufferElement
    {
        public Vector3 value;
        public float duration;
    }
}
