using System;
using Engine;
using Engine.Entities;

namespace Norq;

// The flight of missiles.
public sealed partial class TrackerSystem
{
    /// <summary>
    /// For <see cref="Home"/>: distance to the target at which a missile has arrived, and distance below which it no longer weaves.
    /// </summary>
    const float HIT_DISTANCE = 0.1f, STRAIGHT_DISTANCE = 1;
    /// <summary>
    /// Half the maximum angular speed on the final arc, in radians per second. Quaternions are calculated from half angles.
    /// </summary>
    const float HALF_ARC_SPEED = 5;

    internal struct UpdateTrackerChild : IChunkJob
    {
        public EntityRows entities;
        public float deltaTime;
        /// <summary>World time in seconds. All missiles use it to weave, so missiles of the same kind weave in step.</summary>
        public double time;

        public readonly void Execute(in Chunk chunk)
        {
            Span<TrackerChild> missiles = chunk.Write<TrackerChild>();
            Span<LocalTransform> transforms = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                ref TrackerChild missile = ref missiles[i];
                if (missile.hited || !AttackShot.TryGetDestination(entities, missile.parent, out Vector3 goal, out Vector3 source))
                    continue;
                if (Vector3.Dot(transforms[i].Position - goal, source - goal) <= 0) missile.directly = true;
                if (missile.directly) Approach(ref missile, transforms[i], goal, deltaTime);
                else Home(ref missile, transforms[i], goal, deltaTime, time);
                transforms[i].Position = missile.position;
                transforms[i].Rotation = missile.rotation;
            }
        }
    }

    /// <summary>
    /// Moves the missile forward and turns it towards its target, no faster than its turning speed allows. Until it is near the target, it
    /// weaves from side to side.
    /// </summary>
    internal static void Home(ref TrackerChild missile, in LocalTransform from, Vector3 goal, float seconds, double time)
    {
        missile.velocity = from.Rotation * Vector3.forward * missile.config.velocity;
        missile.position += missile.velocity * seconds;
        Vector3 aim = goal;
        if (Vector3.Distance(goal, missile.position) > STRAIGHT_DISTANCE)
        {
            var deviation = new Vector3((float)Math.Cos(time * missile.config.deviationSpeed), 0, 0);
            aim += (from.Rotation * deviation).normalized * missile.config.deviationAmount;
        }
        Quaternion wanted = EffectUtils.LookRotation(aim - missile.position);
        float fraction = missile.config.turnVelocity * seconds / GeometryUtils.Angle(missile.rotation, wanted);
        missile.rotation = Quaternion.Slerp(missile.rotation, wanted, float.IsNaN(fraction) ? 1 : fraction);
        if (Vector3.Distance(goal, missile.position) > HIT_DISTANCE
            && !(Vector3.Dot(missile.position - goal, from.Position - goal) < 0)) return;
        missile.position = goal;
        missile.hited = true;
    }

    /// <summary>Moves the missile towards the target, normally along an arc that starts in its current direction.</summary>
    internal static void Approach(ref TrackerChild missile, in LocalTransform from, Vector3 goal, float seconds)
    {
        if (Vector3.Distance(missile.position, goal) < (missile.velocity * seconds).magnitude || goal.Equals(from.Position))
        {
            missile.rotation = EffectUtils.LookRotation(goal - missile.position);
            missile.position = goal;
            missile.hited = true;
            return;
        }
        Vector3 toGoal = goal - from.Position, ahead = from.Rotation * Vector3.forward;
        // The axis isn't normalised: the shorter it is, the smaller is the rotation per frame. With a normalised axis, missiles on large
        // arcs would be much too fast.
        Vector3 axis = Vector3.Cross(ahead, toGoal.normalized), across = Vector3.Cross(axis, ahead);
        float slant = Vector3.Dot(across, toGoal.normalized);
        if (!(slant > float.Epsilon))
        {
            missile.rotation = EffectUtils.LookRotation(toGoal);
            missile.position = from.Position + toGoal.normalized * (missile.config.velocity * seconds);
            return;
        }
        Vector3 fromCenter = across * (toGoal.magnitude / -2 / slant);
        (float sine, float cosine) = MathF.SinCos(HALF_ARC_SPEED * seconds);
        // Adds the missile's movement along the arc to its current position. Calculating the new position from the arc's centre would be
        // too imprecise, because the centre can be very far away.
        missile.position = from.Position + GetRotationOffset(fromCenter, axis * sine, cosine);
        missile.rotation = EffectUtils.LookRotation(ahead + GetRotationOffset(ahead, axis * sine, cosine), axis / axis.magnitude);
    }

    /// <summary>
    /// Returns the offset from a point to its position after a rotation by the quaternion (axis, w). The offset is only exact if the
    /// quaternion is normalised.
    /// </summary>
    static Vector3 GetRotationOffset(Vector3 point, Vector3 axis, float w)
    {
        Vector3 u = Vector3.Cross(axis, point) * 2;
        return u * w + Vector3.Cross(axis, u);
    }
}
