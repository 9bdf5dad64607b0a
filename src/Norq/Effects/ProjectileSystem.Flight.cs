/*
 * Fly schedules three jobs that run one after another: projectiles on curves move first, then
 * those that follow their target, and newly aimed shots are launched last. Launching fills in a
 * projectile's curve, its table of lengths and its ProjectileChild, which the curve job then reads
 * in each frame. CheckCurves may later enable ProjectileTrack, which hands the projectile over to
 * the tracking job with its time and position intact. Both movement jobs report an arrival only
 * through ProjectileChild.hit and bezier; CheckCurves and CheckTracks turn that into a landing of
 * the shot.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Launches the projectiles of shots, and moves them in each frame.
public sealed partial class ProjectileSystem
{
    /// <summary>
    /// Launches the projectiles of new shots, each on its own curve. Shots that have no projectiles, or whose attacker no longer exists,
    /// land immediately.
    /// </summary>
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
                Buffer<UnitEffectChild> projectiles = chunk.Buffer<UnitEffectChild>(i);
                // Stored even if the shot lands at once. CheckCurves later compares this point
                // with the target's current one to decide whether the projectiles must leave their
                // curves.
                Vector3 goal = goals[i].value = attacks[i].GetDestination(hits[i], points[i]);
                if (projectiles.Length > 0 && attacks[i].Validate(living))
                    foreach (ref UnitEffectChild projectile in projectiles)
                        Launch(entities[projectile.value], ids[i], attacks[i].GetUnitAtkEffectBlob(), goal, ref random);
                else chunk.SetEnabled<AttackShot.Landed>(i, true);
                // Needed in both cases: the query for aimed shots only matches while Projectile is
                // disabled, so without this the shot would be launched again in the next frame.
                chunk.SetEnabled<Projectile>(i, true);
            }
        }

        static void Launch(EntityRow projectile, Entity shot, UnitAtkEffectBlob attack, Vector3 goal, ref RandomState random)
        {
            if (!projectile.Has<ProjectileChild>()) return;
            ProjectilePhysics physics = attack.projectilePhysics;
            ref ProjectileCurve curve = ref projectile.Get<ProjectileCurve>();
            curve = CalculateCurve(attack.projectileCurves, projectile.Get<LocalTransform>().Position, goal,
                random.NextFloat(physics.minRandomRotateAngel, physics.maxRandomRotateAngel));
            Measure(curve, projectile.Get<ProjectileCurvePoint>());
            // Replaces the whole component, so time, hit and bezier restart at zero. The non-null
            // parent releases the projectile to the curve job, which needs the curve and lengths
            // written above.
            projectile.Get<ProjectileChild>() = new ProjectileChild { parent = shot, physics = physics };
        }
    }

    struct UpdateProjectileChildrenAlongBezierCurve : IChunkJob
    {
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> projectiles = chunk.Write<ProjectileChild>();
            Span<LocalTransform> transforms = chunk.Write<LocalTransform>();
            ReadOnlySpan<ProjectileCurve> curves = chunk.Read<ProjectileCurve>();
            ReadOnlySpan<ProjectileCurvePoint> lengths = chunk.Read<ProjectileCurvePoint>();
            foreach (int i in chunk)
            {
                ref ProjectileChild projectile = ref projectiles[i];
                if (projectile.hit || projectile.parent == Entity.Null) continue;
                projectile.time += deltaTime;
                // Distance flown since launch is v * t + a * t² / 2: with velocity 10,
                // acceleration 4 and time 0.5, it is 5 + 0.5 = 5.5. The table of lengths converts
                // it to a curve parameter.
                projectile.bezier = ProgressAt(lengths[i], projectile.time * projectile.physics.velocity
                    + projectile.time * projectile.time * 0.5f * projectile.physics.accelerated);
                projectile.hit = projectile.bezier >= 1;
                MoveTo(ref transforms[i], curves[i].Sample(projectile.bezier), projectile.physics);
            }
        }
    }

    struct UpdateProjectileChildrenTrackTarget : IChunkJob
    {
        public EntityRows entities;
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<ProjectileChild> projectiles = chunk.Write<ProjectileChild>();
            Span<LocalTransform> transforms = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                ref ProjectileChild projectile = ref projectiles[i];
                if (projectile.hit) continue;
                // Continues the time from the curve, so an accelerated projectile keeps its speed
                // when it starts to track. It also advances while no destination is found and the
                // projectile stands still.
                projectile.time += deltaTime;
                if (!AttackShot.TryGetDestination(entities, projectile.parent, out Vector3 goal, out _)) continue;
                MoveTo(ref transforms[i], Track(ref projectile, transforms[i].Position, goal, deltaTime), projectile.physics);
            }
        }
    }

    /// <summary>
    /// Returns the next position of a projectile that flies straight to the goal, and updates <see cref="ProjectileChild.hit"/>.
    /// </summary>
    internal static Vector3 Track(ref ProjectileChild projectile, Vector3 from, Vector3 goal, float seconds)
    {
        Vector3 toGoal = goal - from;
        float distance = toGoal.magnitude, speed = projectile.physics.velocity + projectile.physics.accelerated * projectile.time;
        float step = speed * seconds + projectile.physics.accelerated * (seconds * seconds * 0.5f);
        // A step exactly as long as the distance reaches the goal without a hit; the next call
        // then finds distance 0 and reports it. That check also keeps the division below from
        // being 0 / 0.
        projectile.hit = step > distance || distance == 0;
        return projectile.hit ? goal : from + toGoal * (step / distance);
    }

    static void MoveTo(ref LocalTransform transform, Vector3 position, in ProjectilePhysics physics)
    {
        // Must run before the position is overwritten, because the direction is the difference
        // between the two. Without movement there is no direction, so the old rotation stays.
        if (physics.lookAt && position != transform.Position) transform.Rotation = EffectUtils.LookRotation(position - transform.Position);
        transform.Position = position;
    }
}
