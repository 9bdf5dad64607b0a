using System;
using Engine;
using Engine.Entities;

namespace Norq;

// One frame's way of each part.
public sealed partial class ProjectileSystem
{
    struct UpdateProjectileChildrenTime : IChunkJob
    {
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> parts = chunk.Write<ProjectileChild>();
            foreach (int i in chunk)
                if (!parts[i].hit) parts[i].time += deltaTime;
        }
    }

    struct UpdateProjectileChildrenAlongBezierCurve : IChunkJob
    {
        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> parts = chunk.Write<ProjectileChild>();
            Span<LocalTransform> places = chunk.Write<LocalTransform>();
            ReadOnlySpan<ProjectileCurve> curves = chunk.Read<ProjectileCurve>();
            foreach (int i in chunk)
            {
                ref ProjectileChild part = ref parts[i];
                if (part.hit) continue;
                part.bezier = ProgressAt(chunk.Buffer<ProjectileCurvePoint>(i).AsSpan(), part.time * part.physics.velocity + part.time * part.time * 0.5f * part.physics.accelerated);
                part.hit = part.bezier >= 1;
                MoveTo(ref places[i], curves[i].Sample(part.bezier), part.physics);
            }
        }
    }

    struct UpdateProjecticleChildrenTrackTarget : IChunkJob
    {
        public Others others;
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> parts = chunk.Write<ProjectileChild>();
            Span<LocalTransform> places = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                ref ProjectileChild part = ref parts[i];
                if (part.hit || !AttackShot.TryGetDestination(others, part.parent, out Vector3 goal, out _)) continue;
                MoveTo(ref places[i], Track(ref part, places[i].Position, goal, deltaTime), part.physics);
            }
        }
    }

    /// <summary>Straight at the goal, and no farther.</summary>
    internal static Vector3 Track(ref ProjectileChild part, Vector3 from, Vector3 goal, float seconds)
    {
        Vector3 way = goal - from;
        float distance = way.magnitude, speed = part.physics.velocity + part.physics.accelerated * part.time;
        float step = speed * seconds + part.physics.accelerated * (seconds * seconds * 0.5f);
        part.hit = step > distance || distance == 0;
        return part.hit ? goal : from + way * (step / distance);
    }

    static void MoveTo(ref LocalTransform place, Vector3 position, in ProjectilePhysics physics)
    {
        if (physics.lookAt) place.Rotation = EffectUtils.LookRotation(position - place.Position);
        place.Position = position;
    }
}
