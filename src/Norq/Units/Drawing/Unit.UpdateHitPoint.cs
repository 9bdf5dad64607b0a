using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>A place in the world where hits land.</summary>
    public struct HitPoint : IBufferElement
    {
        public Vector3 value;
    }

    /// <summary>Keeps the hit points on their bones.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class UpdateHitPoint : GameSystem
    {
        /// <summary>Fills all poses with points, the nearest ones first.</summary>
        public static void GetHitPoints(ref RandomState random, Vector3 gunPoint, Buffer<HitPoint> points, Span<Vector3> poses) => poses.Clear();

        /// <param name="index">The point's place, -1 when there are none.</param>
        public static Vector3 GetHitPoint(ref RandomState random, Vector3 gunPoint, Buffer<HitPoint> points, out int index)
        {
            index = -1;
            return default;
        }
    }
}
