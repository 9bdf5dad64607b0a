using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Launches the parts of projectiles, and moves them in each frame.
public sealed partial class ProjectileSystem
{
    /// <summary>Launches the parts of shots, each on its own curve. Shots without parts or without an emitter land immediately.</summary>
    struct Instantiate : IChunkJob
    {
        public EntityRows entities;
        public Query living;
        public ThreadRandom randoms;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            ReadOnlySpan<UnitEffectHitInfo> hits = chunk.Read<UnitEffectHitInfo>();
            ReadOnlySpan<UnitEffectHitPointBuffer> points = chunk.Read<UnitEffectHitPointBuffer>();
            Span<ProjectileHitPoint> goals = chunk.Write<ProjectileHitPoint>();
            ref RandomState random = ref randoms.GetRandomRef();
            foreach (int i in chunk)
            {
                Buffer<UnitEffectChild> parts = chunk.Buffer<UnitEffectChild>(i);
                Vector3 goal = goals[i].value = attacks[i].GetDestination(hits[i], points[i]);
                if (parts.Length > 0 && attacks[i].Validate(living))
                    foreach (ref UnitEffectChild part in parts)
                        Launch(entities[part.value], ids[i], attacks[i].GetUnitAtkEffectBlob(), goal, ref random);
                else chunk.SetEnabled<AttackShot.Landed>(i, true);
                chunk.SetEnabled<Projectile>(i, true);
            }
        }

        static void Launch(EntityRow part, Entity shot, UnitAtkEffectBlob attack, Vector3 goal, ref RandomState random)
        {
            if (!part.Has<ProjectileChild>()) return;
            ProjectilePhysics physics = attack.projectilePhysics;
            ref ProjectileCurve curve = ref part.Get<ProjectileCurve>();
            curve = CalculateCurve(attack.projectileCurves, part.Get<LocalTransform>().Position, goal,
                random.NextFloat(physics.minRandomRotateAngel, physics.maxRandomRotateAngel));
            Measure(curve, part.Get<ProjectileCurvePoint>());
            part.Get<ProjectileChild>() = new ProjectileChild { parent = shot, physics = physics };
        }
    }

    struct UpdateProjectileChildrenAlongBezierCurve : IChunkJob
    {
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> parts = chunk.Write<ProjectileChild>();
            Span<LocalTransform> transforms = chunk.Write<LocalTransform>();
            ReadOnlySpan<ProjectileCurve> curves = chunk.Read<ProjectileCurve>();
            ReadOnlySpan<ProjectileCurvePoint> lengths = chunk.Read<ProjectileCurvePoint>();
            foreach (int i in chunk)
            {
                ref ProjectileChild part = ref parts[i];
                if (part.hit || part.parent == Entity.Null) continue;
                part.time += deltaTime;
                part.bezier = ProgressAt(lengths[i],
                    part.time * part.physics.velocity + part.time * part.time * 0.5f * part.physics.accelerated);
                part.hit = part.bezier >= 1;
                MoveTo(ref transforms[i], curves[i].Sample(part.bezier), part.physics);
            }
        }
    }

    struct UpdateProjectileChildrenTrackTarget : IChunkJob
    {
        public EntityRows entities;
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> parts = chunk.Write<ProjectileChild>();
            Span<LocalTransform> transforms = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                ref ProjectileChild part = ref parts[i];
                if (part.hit) continue;
                part.time += deltaTime;
                if (!AttackShot.TryGetDestination(entities, part.parent, out Vector3 goal, out _)) continue;
                MoveTo(ref transforms[i], Track(ref part, transforms[i].Position, goal, deltaTime), part.physics);
            }
        }
    }

    /// <summary>Moves a part straight towards the goal, but not beyond it. Returns the part's new position.</summary>
    internal static Vector3 Track(ref ProjectileChild part, Vector3 from, Vector3 goal, float seconds)
    {
        Vector3 toGoal = goal - from;
        float distance = toGoal.magnitude, speed = part.physics.velocity + part.physics.accelerated * part.time;
        float step = speed * seconds + part.physics.accelerated * (seconds * seconds * 0.5f);
        part.hit = step > distance || distance == 0;
        return part.hit ? goal : from + toGoal * (step / distance);
    }

    static void MoveTo(ref LocalTransform transform, Vector3 position, in ProjectilePhysics physics)
    {
        if (physics.lookAt && position != transform.Position) transform.Rotation = EffectUtils.LookRotation(position - transform.Position);
        transform.Position = position;
    }
}
