/*
 * Calculates where requested shots land and stores the result on the shots. Execute goes through a
 * chunk: Find fills in the target information and the points, with FindOnUnit for units and
 * HeightOf for other targets, and Turn can then aim the shot's nodes at the first point. Results
 * are written straight into the chunk, while enabled flags change only when the command buffer is
 * played back. The job has to record its commands after FollowHitPoint, which shares the buffer.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public sealed partial class UnitEffectHitPositionSystem
{
    /// <summary>Finds the landing points: on the target, or where the shot is now if the target no longer exists.</summary>
    public struct GetHitPoint : IChunkJob
    {
        /// <summary>Distance by which a shot ends in front of the point that it aims at, unless it hits a shield.</summary>
        const float BODY_OFFSET = 0.1f;

        public EntityRows entities;
        public CommandBuffer commands;
        public ThreadRandom randoms;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<GetUnitEffectHitPoint> requests = chunk.Read<GetUnitEffectHitPoint>();
            Span<UnitEffectHitInfo> hits = chunk.Write<UnitEffectHitInfo>();
            Span<UnitEffectHitPointBuffer> all = chunk.Write<UnitEffectHitPointBuffer>();
            foreach (int i in chunk)
            {
                Buffer<UnitEffectChild> nodes = chunk.Buffer<UnitEffectChild>(i);
                // The span covers the shot's own component in the chunk, so whatever Find writes
                // to it is already stored.
                Span<UnitEffectHitPoint> points = all[i];
                hits[i] = Find(requests[i].tar, EffectUtils.GetGunPosition(ids[i], nodes, entities), points);
                commands.SetEnabled<UnitEffectHitInfo>(ids[i], true);
                // Without a transform on the target, all points equal the source and give no
                // direction, so the nodes keep their rotation.
                if (requests[i].rotateChildrenToTar && entities[requests[i].tar].Has<LocalTransform>()) Turn(nodes, points[0].destination);
                // Recorded after any enabling by FollowHitPoint, so this command wins and a move
                // that is already included here causes no second calculation.
                commands.SetEnabled<UpdateUnitEffectHitPoint>(ids[i], false);
            }
        }

        readonly UnitEffectHitInfo Find(Entity aim, Vector3 source, Span<UnitEffectHitPoint> points)
        {
            var hit = new UnitEffectHitInfo { aim = aim, source = source };
            EntityRow target = entities[aim];
            if (!target.TryGet(out LocalTransform transform))
            {
                // The other fields of hit keep their defaults here: a zero aimCenterPos, no shield
                // and a shieldScale of 0.
                points.Fill(new UnitEffectHitPoint { destination = source, shieldDestination = source });
                return hit;
            }
            hit.aimCenterPos = target.TryGet(out VisibilityBounds bounds) ? transform.Position + bounds.translation : transform.Position;
            if (target.TryGet(out Unit unit))
            {
                UnitEffectBlob effects = unit.effect.Value;
                FindOnUnit(target, unit, transform, source, effects.shieldOffset, points);
                // The shield belongs to the group, so it is read from the unit's leader; a leader
                // without the component counts as unshielded.
                hit.isShield = entities[unit.leader].TryGet(out UnitGroup.Shield shield) && shield.value;
                hit.shieldScale = effects.buffScale;
                return hit;
            }
            Vector3 point = transform.Position + new Vector3(0, HeightOf(target), 0);
            Vector3 destination = GetDestinationByOffset(source, point, BODY_OFFSET);
            // Only the body point is pulled back. The shield point stays at the full distance, and
            // isShield remains false.
            points.Fill(new UnitEffectHitPoint { destination = destination, shieldDestination = point });
            hit.shieldScale = 1;
            return hit;
        }

        /// <summary>
        /// Chooses among the unit's authored hit points. If it has none, uses a random point on the sphere that is authored for this case.
        /// </summary>
        readonly void FindOnUnit(EntityRow target, in Unit unit, in LocalTransform transform, Vector3 source, float shieldOffset,
            Span<UnitEffectHitPoint> points)
        {
            // Taken by reference so that drawing a number advances the stored state; a copy would
            // repeat the same numbers.
            ref RandomState random = ref randoms.GetRandomRef();
            Span<Vector3> chosen = stackalloc Vector3[Unit.CALCULATE_HIT_POINT_COUNT];
            if (target.TryGet(out Buffer<Unit.HitPoint> own) && own.Length > 0)
                Unit.UpdateHitPoint.GetHitPoints(ref random, source, own, chosen);
            else
            {
                UnitBehaviourBlob kind = unit.behaviour.Value;
                Vector3 centre = transform.TransformPoint(kind.hitPointOffset);
                // The point is drawn once, so all entries are equal in this case.
                chosen.Fill(EffectUtils.RandomHitPosition(ref random, source, centre, kind.hitPointRadius));
            }
            for (int i = 0; i < points.Length; i++)
                points[i] = new UnitEffectHitPoint
                {
                    destination = GetDestinationByOffset(source, chosen[i], BODY_OFFSET),
                    shieldDestination = GetDestinationByOffset(source, chosen[i], shieldOffset),
                };
        }

        /// <summary>Returns the height at which a group is hit: normally the radius of one of its living members.</summary>
        readonly float HeightOf(EntityRow group)
        {
            if (!group.TryGet(out Buffer<UnitGroup.Placement> placements)) return 0;
            // The first living member that still has a Unit decides. If there is none, the height
            // is 0 and the shot aims at the target's own position.
            foreach (ref UnitGroup.Placement placement in placements)
                if (placement.IsAliveCommonUnit && entities[placement.member].TryGet(out Unit member)) return member.behaviour.Value.radius;
            return 0;
        }

        readonly void Turn(Buffer<UnitEffectChild> nodes, Vector3 destination)
        {
            // Each node turns about its own position, so nodes that stand apart converge on the
            // destination.
            foreach (ref UnitEffectChild node in nodes)
            {
                EntityRow part = entities[node.value];
                if (!part.Has<LocalTransform>()) continue;
                ref LocalTransform transform = ref part.Get<LocalTransform>();
                transform.Rotation = EffectUtils.LookRotation(destination - transform.Position);
            }
        }

        /// <summary>Returns the destination, moved towards the source by the offset, but not beyond the source.</summary>
        public static Vector3 GetDestinationByOffset(Vector3 source, Vector3 destination, float offset)
        {
            Vector3 toDestination = destination - source;
            float distance = toDestination.magnitude;
            // At distance 5, an offset of 0.1 gives a point 4.9 from the source. At distance 0.05
            // the difference would be negative and the point would lie behind the source, so the
            // source is returned.
            return distance > offset ? source + toDestination.normalized * (distance - offset) : source;
        }
    }
}
