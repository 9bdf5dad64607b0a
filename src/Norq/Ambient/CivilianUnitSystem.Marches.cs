/*
 * Drives the marches and fades of decorative units with three jobs, chained through Dependency.
 * Prepare looks from each order to its owner and sets MarchReady once the path is available;
 * Advance then runs the march component that is enabled on each unit and sets MarchDone at its
 * end; UpdateFade changes opacity independently of both. MarchDone goes back to Prepare, which
 * releases the order in a later update. Progress lives in the components (waypoint, time), so each
 * update continues where the last one stopped, and a new order has to reset them.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Executes the units' orders. The jobs don't move units, but set their desired velocities and heights above the ground for other systems.
public sealed partial class CivilianUnitSystem
{
    Query _orders = null!, _people = null!, _fading = null!;

    protected override void OnCreate()
    {
        World.System<OrderSystem>();
        _orders = World.Query().All<Order>().Build();
        // Present, unlike All, also has to match disabled components: a unit has at most one march
        // enabled, or none while it rests. Advance therefore tests each march with IsEnabled.
        _people = World.Query().All<LocalTransform, CivilianUnit, CivilianUnit.LookAtPos, SteeringAgent>()
            .All<SteeringBehaviour, LastOrder>()
            .Present<CivilianUnit.SimpleMarch, CivilianUnit.VerticalMarch, CivilianUnit.PolarMarch>()
            .Present<CivilianUnit.FlyMarch, Altitude>().Build();
        _fading = World.Query().All<GPUAnimationColor, CivilianUnit.FadeTo>().Build();
    }

    /// <summary>
    /// Prepare comes before Advance, so a unit can start in the same update in which its path
    /// becomes available.
    /// </summary>
    protected override void OnUpdate()
    {
        if (!_orders.IsEmpty) Dependency = _orders.Schedule(new Prepare { entities = World.Entities }, Dependency);
        bool hasGround = World.HasSingleton<TerrainAltitude>();
        // Without terrain the job gets a default TerrainAltitude, which must not be sampled;
        // hasGround guards it.
        var march = new Advance
        {
            entities = World.Entities, deltaTime = DeltaTime,
            hasGround = hasGround, ground = hasGround ? World.Singleton<TerrainAltitude>() : default,
        };
        Dependency = _people.ScheduleParallel(march, Dependency);
        Dependency = _fading.ScheduleParallel(new UpdateFade { deltaTime = DeltaTime }, Dependency);
    }

    /// <summary>Marks units as ready when their path is no longer pending, and releases finished orders.</summary>
    struct Prepare : IChunkJob
    {
        public EntityRows entities;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            Span<Order> orders = chunk.Write<Order>();
            bool flies = chunk.Has<CivilianUnit.FlyPath>();
            foreach (int i in chunk)
            {
                // The order must still be the owner's last one. Otherwise an older order could
                // mark the unit as ready for, or be released by, a march that it doesn't belong
                // to.
                EntityRow owner = entities[orders[i].owner];
                if (!owner.TryGet(out CivilianUnit unit) || !owner.TryGet(out LastOrder last) || last.value != ids[i]) continue;
                // Any status but PENDING counts as ready, so a failed search doesn't keep the unit
                // waiting. The variable unit is a copy, which is why the flag is written through
                // Get.
                if (unit.MarchDone) orders[i].owner = Entity.Null;
                else if (flies ? TryCurve(chunk, i) : chunk.Read<NavPath>()[i].status != NavStatus.PENDING)
                    owner.Get<CivilianUnit>().MarchReady = true;
            }
        }

        static bool TryCurve(in Chunk chunk, int row)
        {
            ref CivilianUnit.FlyPath path = ref chunk.Write<CivilianUnit.FlyPath>()[row];
            // The curve is calculated only once per order, in the first update that sees it; the
            // result is true each time.
            if (!path.ready) FlyCurve.Generate(path, chunk.Buffer<CivilianUnit.FlyCorner>(row));
            return path.ready = true;
        }
    }

    struct Advance : IChunkJob
    {
        /// <summary>RISE: vertical speed in flight, as a fraction of the unit's speed. NEAR: tolerance for reaching a height.</summary>
        const float RISE = 0.2f, NEAR = 0.01f;

        public EntityRows entities;
        public TerrainAltitude ground;
        public bool hasGround;
        public float deltaTime;

        /// <summary>The components of the unit that is being updated.</summary>
        ref struct Walker
        {
            /// <summary>
            /// The ref fields point into the chunk, so changes reach the components even though
            /// Walker is passed by value. The position, agent and order are copies.
            /// </summary>
            public ref CivilianUnit unit;
            public ref SteeringBehaviour steering;
            public ref Altitude height;
            public Vector3 position;
            public SteeringAgent agent;
            public Entity order;

            /// <summary>Moves towards the target. Returns true if the unit is already there.</summary>
            public readonly bool Approach(Vector3 target)
            {
                // Steering is only set while the target is out of reach, so callers must call this
                // again in each update until it returns true.
                if (steering.IsReaching(agent, position, target)) return true;
                steering.Seek(agent, position, target, 1);
                return false;
            }
        }

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
            ReadOnlySpan<CivilianUnit.LookAtPos> looks = chunk.Read<CivilianUnit.LookAtPos>();
            ReadOnlySpan<LastOrder> orders = chunk.Read<LastOrder>();
            Span<CivilianUnit> units = chunk.Write<CivilianUnit>();
            Span<SteeringBehaviour> steerings = chunk.Write<SteeringBehaviour>();
            Span<Altitude> heights = chunk.Write<Altitude>();
            foreach (int i in chunk)
            {
                var walker = new Walker
                {
                    unit = ref units[i], steering = ref steerings[i], height = ref heights[i],
                    position = poses[i].Position, agent = agents[i], order = orders[i].value,
                };
                bool circles = chunk.IsEnabled<CivilianUnit.PolarMarch>(i);
                // Polar marches have no order entity and need no terrain, so they run before both
                // checks below.
                if (circles && !units[i].MarchDone) Circle(walker, ref chunk.Write<CivilianUnit.PolarMarch>()[i]);
                // Read after Circle, so a unit that finishes its circle now already rests in this
                // update. SetPosForcedly relies on the order check too: it clears LastOrder but
                // leaves FlyMarch enabled.
                if (units[i].MarchDone || walker.order == Entity.Null && !circles)
                {
                    if (looks[i].IsEnabled) steerings[i].LookAt(walker.position, looks[i].value, 1);
                    continue;
                }
                // The remaining marches sample the terrain, so they pause until it exists.
                if (!hasGround) continue;
                if (chunk.IsEnabled<CivilianUnit.FlyMarch>(i)) Fly(walker, ref chunk.Write<CivilianUnit.FlyMarch>()[i]);
                if (chunk.IsEnabled<CivilianUnit.SimpleMarch>(i)) Walk(walker, ref chunk.Write<CivilianUnit.SimpleMarch>()[i]);
                if (chunk.IsEnabled<CivilianUnit.VerticalMarch>(i)) Hop(walker, ref chunk.Write<CivilianUnit.VerticalMarch>()[i]);
            }
        }

        readonly void Circle(Walker walker, ref CivilianUnit.PolarMarch march)
        {
            // Written as a negation so that NaN ends the march as well as zero and negative
            // durations, before the division below.
            if (!(march.duration > 0))
            {
                walker.unit.MarchDone = true;
                return;
            }
            // The start is taken when the march first runs, not when it was ordered.
            if (march.time == 0) march.source = walker.position;
            float t = march.time / march.duration;
            Vector3 from = march.source - march.anchor, to = march.destination - march.anchor;
            // Direction and distance are interpolated separately, which gives an arc instead of a
            // straight line. With the anchor at the origin, from (2, 0, 0) to (0, 0, 4) at t =
            // 0.5, the direction is (0.71, 0, 0.71) and the distance 3, so the target is about
            // (2.12, 0, 2.12).
            Vector3 forward = Quaternion.Slerp(Look(from), Look(to), t) * Vector3.forward;
            float distance = Maths.Lerp(from.xz().magnitude, to.xz().magnitude, t);
            float height = Maths.Lerp(march.source.y, march.destination.y, t);
            var target = new Vector3(march.anchor.x + forward.x * distance, height, march.anchor.z + forward.z * distance);
            walker.steering.Arrive(walker.agent, walker.position, target, 1);
            walker.steering.LookAt(walker.position, march.anchor, 1);
            // Time advances after the target is set: a duration of 2 with steps of 0.5 uses t = 0,
            // 0.25, 0.5 and 0.75, then ends.
            march.time += deltaTime;
            if (march.time >= march.duration) walker.unit.MarchDone = true;
        }

        /// <summary>
        /// A point directly above or below the anchor has no horizontal direction, so it gets the
        /// identity rotation.
        /// </summary>
        static Quaternion Look(Vector3 direction) =>
            direction.xz().sqrMagnitude > 0 ? Quaternion.LookRotation(direction) : Quaternion.identity;

        readonly void Walk(Walker walker, ref CivilianUnit.SimpleMarch march)
        {
            if (!walker.unit.MarchReady || !entities[walker.order].TryGet(out Buffer<NavPathCorner> corners)) return;
            // Passes all corners already within reach in one update and stops at the first that
            // isn't. A path without corners finishes at once.
            while (march.waypoint < corners.Length)
            {
                // The target's height comes from the ground below the unit, not from the ground at
                // the corner.
                if (!walker.Approach(corners[march.waypoint].value.xz(ground.SampleAltitude(walker.position.xz()) + 0.1f))) return;
                march.waypoint++;
            }
            walker.unit.MarchDone = true;
        }

        /// <summary>
        /// Moves to each corner of the path in turn. A corner only counts as reached when the unit is also at the corner's height.
        /// </summary>
        readonly void Fly(Walker walker, ref CivilianUnit.FlyMarch march)
        {
            // FlyCurve leaves the buffer empty for a unit without speed, so that flight ends as
            // soon as it is ready.
            if (!walker.unit.MarchReady || !entities[walker.order].TryGet(out Buffer<CivilianUnit.FlyCorner> corners)) return;
            for (; march.waypoint < corners.Length; march.waypoint++)
            {
                Vector3 corner = corners[march.waypoint].position;
                // The offset is relative to the ground, so the corner's height is converted first:
                // corner at 6, ground at 2 and offset 3.5 leave 0.5 to rise.
                float missing = corner.y - ground.SampleAltitude(corner.xz()) - walker.height.offset;
                // At speed 5 and a deltaTime of 0.02, the height changes by at most 0.02 per
                // update.
                float step = walker.agent.speed * deltaTime * RISE;
                bool isHigh = MathF.Abs(missing) < NEAR;
                // Approach must come first in the condition, because it also steers; a unit at the
                // wrong height would otherwise stop moving across.
                if (walker.Approach(corner) && isHigh) continue;
                // If the height is NaN, isHigh is false and the unit rises by a full step, since
                // clamping would pass NaN on to the offset.
                if (!isHigh) walker.height.offset += float.IsNaN(missing) ? step : Math.Clamp(missing, -step, step);
                return;
            }
            walker.unit.MarchDone = true;
        }

        /// <summary>Moves the unit up, across to its destination, and down again.</summary>
        readonly void Hop(Walker walker, ref CivilianUnit.VerticalMarch march)
        {
            ref float offset = ref walker.height.offset;
            // The height is taken before the offset changes, so the sums below combine the old
            // offset with the new one.
            float low = ground.SampleAltitude(walker.position.xz()), height = low + offset, step = walker.agent.speed * deltaTime;
            switch (march.waypoint)
            {
                case 0:
                    offset += step;
                    walker.steering.LookAt(walker.position, march.destination, 1);
                    // The sum counts the offset twice, because height includes it.
                    // This is intended: the clearance is about twice the height to which the unit should rise.
                    if (offset + height < low + march.clearance) break;
                    // With clearance 10 and steps of 1, the offset climbs to 5; the next sum is 11
                    // above the ground, so the offset becomes 10 - 5 = 5 and the crossing starts.
                    offset = low + march.clearance - height;
                    march.waypoint = 1;
                    break;
                case 1:
                    // The unit heads straight for the destination. The path's corners and
                    // MarchReady aren't used; the order only keeps the unit from resting.
                    if (walker.Approach(march.destination)) march.waypoint = 2;
                    break;
                case 2:
                    offset -= step;
                    walker.steering.LookAt(walker.position, march.destination, 1);
                    float floor = march.destination.y > low ? march.destination.y : low;
                    // This sum also includes the offset twice. On level ground with steps of 1, an
                    // offset of 0 gives a sum 1 below the floor, so the offset is set back to 0
                    // and the march ends.
                    if (offset + height >= floor) break;
                    offset = floor - height;
                    walker.unit.MarchDone = true;
                    break;
            }
        }
    }

    struct UpdateFade : IChunkJob
    {
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            Span<CivilianUnit.FadeTo> fades = chunk.Write<CivilianUnit.FadeTo>();
            Span<GPUAnimationColor> colors = chunk.Write<GPUAnimationColor>();
            foreach (int i in chunk)
            {
                ref CivilianUnit.FadeTo fade = ref fades[i];
                // Skips finished fades and default components, whose time and duration are both 0,
                // so their colour stays as it is and nothing is divided by zero.
                if (!(fade.time < fade.duration)) continue;
                fade.time += deltaTime;
                // The last step can pass the duration, so the value is clamped before the cast to
                // byte. Halfway from 0 to 1 it is 127.5, stored as 127.
                colors[i].value.a = (byte)Math.Clamp(Maths.Lerp(fade.from, fade.to, fade.time / fade.duration) * 255, 0, 255);
            }
        }
    }
}
