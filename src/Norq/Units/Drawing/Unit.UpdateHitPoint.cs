using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>World position of a point where hits land.</summary>
    public struct HitPoint : IBufferElement
    {
        public Vector3 value;
    }

    /// <summary>Updates the position of each <see cref="HitPoint"/>, which follows its unit or one of the unit's bones.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class UpdateHitPoint : GameSystem
    {
        /// <summary>
        /// Number of points on the target from which <see cref="GetHitPoint"/> chooses one at random: the points nearest to the gun.
        /// </summary>
        const int NEAREST = 3;

        Query _units = null!;

        protected override void OnCreate() => _units = World.Query().All<Unit, LocalToWorld, HitPoint>().Build();

        protected override void OnUpdate() => Dependency = _units.ScheduleParallel(new UpdatePoints());

        /// <summary>
        /// Fills <paramref name="poses"/> with positions where shots will hit the unit. Uses the points nearest to the gun; if there are
        /// too few, repeats them.
        /// </summary>
        public static void GetHitPoints(ref RandomState random, Vector3 gunPoint, Buffer<HitPoint> points, Span<Vector3> poses)
        {
            if (points.Length == 0) poses.Clear();
            else if (poses.Length >= points.Length)
                for (int i = 0; i < poses.Length; i++) poses[i] = points[i % points.Length].value;
            else
            {
                Span<int> candidates = SortByDistance(gunPoint, points)[..poses.Length];
                foreach (ref Vector3 pose in poses)
                {
                    int chosen = random.NextInt(0, candidates.Length);
                    pose = points[candidates[chosen]].value;
                    candidates[chosen] = candidates[^1];
                    candidates = candidates[..^1];
                }
            }
        }

        /// <param name="index">Index of the chosen point; -1 if the unit has no points.</param>
        public static Vector3 GetHitPoint(ref RandomState random, Vector3 gunPoint, Buffer<HitPoint> points, out int index)
        {
            index = points.Length switch
            {
                0 => -1,
                1 => 0,
                <= NEAREST => random.NextInt(0, points.Length),
                _ => SortByDistance(gunPoint, points)[random.NextInt(0, NEAREST)],
            };
            return index < 0 ? default : points[index].value;
        }

        /// <summary>Returns the indices of all points, the nearest first.</summary>
        static Span<int> SortByDistance(Vector3 from, Buffer<HitPoint> points)
        {
            var distances = new NativeArray<float>(points.Length, Allocator.Temporary, clear: false);
            var indices = new NativeArray<int>(points.Length, Allocator.Temporary, clear: false);
            for (int i = 0; i < points.Length; i++)
            {
                distances[i] = (points[i].value - from).sqrMagnitude;
                indices[i] = i;
            }
            distances.AsSpan().Sort(indices.AsSpan());
            return indices;
        }

        struct UpdatePoints : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<LocalToWorld> matrices = chunk.Read<LocalToWorld>();
                ReadOnlySpan<GPUAnimationController> controllers = chunk.Read<GPUAnimationController>();
                ReadOnlySpan<GPUAnimationAttachment> turrets = chunk.Read<GPUAnimationAttachment>();
                foreach (int i in chunk)
                {
                    Buffer<HitPoint> points = chunk.Buffer<HitPoint>(i);
                    UnitHitPointBlob[] authored = units[i].hitPoint.Value.points;
                    if (points.Length != authored.Length) points.Resize(authored.Length);
                    for (int p = 0; p < authored.Length; p++)
                    {
                        Vector3 point = authored[p].inverseBoneMatrix.GetPosition();
                        bool isOnBone = !controllers.IsEmpty && authored[p].boneIndex >= 0;
                        if (isOnBone)
                            point = GPUAnimationSystem.BlendAnimationMatrix(
                                units[i].animation.Value, controllers[i], authored[p].boneIndex).MultiplyPoint3x4(point);
                        points[p].value = isOnBone && authored[p].mesh == ATTACHMENT_TURRET && !turrets.IsEmpty
                            ? matrices[i].Position + turrets[i].rotation * (point * matrices[i].Scale())
                            : matrices[i].Value.MultiplyPoint3x4(point);
                    }
                }
            }
        }
    }
}
