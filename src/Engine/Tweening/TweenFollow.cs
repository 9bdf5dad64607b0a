using System;
using Engine;

/// <summary>Which property of an object follows the same property of another one.</summary>
public enum FollowProperty { position, localPosition, x, y, z, localX, localY, localZ, scale, color }

enum FollowKind { Damp, Linear, Spring, BounceOut }

/// <summary>Lets a property of an object follow the same property of another one.</summary>
struct TweenFollow
{
    public FollowKind kind;
    public FollowProperty property;
    /// <summary>Approximate seconds to reach the target. For <see cref="FollowKind.Linear"/> the speed in units per second.</summary>
    public float smoothTime;
    /// <summary>Units per second; negative for no limit.</summary>
    public float maxSpeed;
    public float friction, accelRate, hitDamping;

    Vector3 _velocity, _alphaVelocity;

    public void Advance(Transform follower, Transform target, Vector3 offset, float seconds)
    {
        if (property == FollowProperty.color)
        {
            Color from = Tint.Renderers.Read(follower), to = Tint.Renderers.Read(target);
            Vector3 color = Step(new Vector3(from.r, from.g, from.b), new Vector3(to.r, to.g, to.b), ref _velocity, seconds);
            float alpha = Step(new Vector3(from.a, 0, 0), new Vector3(to.a, 0, 0), ref _alphaVelocity, seconds).x;
            Tint.Renderers.Write(follower, new Color(color.x, color.y, color.z, alpha));
            return;
        }
        Vector3 now = Read(follower), goal = Read(target) + offset;
        // When following a single coordinate, the others stay as they are.
        if (Axis >= 0) goal = now.With(Axis, goal.At(Axis));
        Write(follower, Step(now, goal, ref _velocity, seconds));
    }

    int Axis => property is >= FollowProperty.x and <= FollowProperty.localZ ? (property - FollowProperty.x) % 3 : -1;
    bool IsLocal => property is FollowProperty.localPosition or >= FollowProperty.localX and <= FollowProperty.localZ;

    Vector3 Read(Transform from) => property == FollowProperty.scale ? from.localScale : IsLocal ? from.localPosition : from.position;

    void Write(Transform to, Vector3 value)
    {
        if (property == FollowProperty.scale) to.localScale = value;
        else if (IsLocal) to.localPosition = value;
        else to.position = value;
    }

    Vector3 Step(Vector3 now, Vector3 goal, ref Vector3 velocity, float seconds)
    {
        if (seconds <= 0) return now;
        float limit = maxSpeed < 0 ? float.PositiveInfinity : maxSpeed;
        if (kind == FollowKind.Linear) return Vector3.MoveTowards(now, goal, smoothTime * seconds);
        if (kind == FollowKind.Damp) return Vector3.SmoothDamp(now, goal, ref velocity, smoothTime, limit, seconds);

        // A spring with friction, integrated implicitly: with explicit integration, a long frame would throw the follower far away.
        Vector3 difference = goal - now;
        float time = MathF.Max(smoothTime, 0.0001f), pull = accelRate * seconds / (time * time);
        velocity = (velocity + difference * pull) / (1 + (friction + pull) * seconds);
        velocity = Vector3.ClampMagnitude(velocity, limit);
        Vector3 next = now + velocity * seconds;
        // Bounces off the goal as if it were a wall.
        if (kind == FollowKind.BounceOut && Vector3.Dot(goal - next, difference) < 0)
        {
            next = goal;
            velocity *= -hitDamping;
        }
        return next;
    }
}
