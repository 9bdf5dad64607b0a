using System;

namespace Engine;

public sealed partial class ParticleSystem
{
    /// <summary>Converts positions and vectors of particles to world space.</summary>
    internal readonly record struct Placement(Vector3 position, Quaternion rotation, Vector3 scale)
    {
        public float size => MathF.Abs(scale.x);

        public Vector3 PlacePoint(Vector3 point) => position + PlaceVector(point);
        public Vector3 PlaceVector(Vector3 vector) => rotation * Vector3.Scale(scale, vector);
    }

    /// <summary>
    /// Converts from the object's space to world space. A mirrored object mirrors its particles, whatever the scaling mode is.
    /// </summary>
    Placement ownPlacement
    {
        get
        {
            Vector3 whole = transform.lossyScale, own = _scalingMode switch
            {
                ParticleSystemScalingMode.Hierarchy => whole,
                ParticleSystemScalingMode.Local => transform.localScale,
                _ => Vector3.one,
            };
            Vector3 scale = new(MathF.CopySign(own.x, whole.x), MathF.CopySign(own.y, whole.y), MathF.CopySign(own.z, whole.z));
            return new(transform.position, transform.rotation, scale);
        }
    }

    /// <summary>Converts from the particles' space to world space.</summary>
    internal Placement placement => _space == ParticleSpace.World ? new(default, Quaternion.identity, Vector3.one) : ownPlacement;

    /// <summary>Velocity that all particles have in addition to their own, in the particles' space.</summary>
    internal Vector3 commonVelocity =>
        _space == ParticleSpace.World && velocityOverLifetime.enabled
            ? ownPlacement.PlaceVector(velocityOverLifetime.current)
            : velocityOverLifetime.current;

    /// <summary>Estimated mean position of particles halfway through their lifetime, in world space.</summary>
    internal Vector3 meanPosition
    {
        get
        {
            shape.GetMean(out Vector3 position, out Vector3 direction);
            return ownPlacement.PlacePoint(position + (direction * _startSpeed + velocityOverLifetime.current) * (_startLifetime / 2));
        }
    }

    /// <summary>New particles in world space are emitted along the object's path, between these two placements.</summary>
    Placement _from, _to;
    /// <summary>Duration of the frame in seconds, and the object's speed during it. The speed is negative before the first frame.</summary>
    float _step, _speed;

    void Advance(float seconds)
    {
        if (!(seconds > 0)) return;
        if (_space == ParticleSpace.World) FollowObject(seconds);
        Vector3 common = commonVelocity;
        int kept = 0;
        for (int i = 0; i < _count; i++)
        {
            ref Particle particle = ref _particles[i];
            particle.age += seconds;
            if (particle.age >= particle.lifetime) continue;
            particle.position += (particle.velocity + common) * seconds;
            _particles[kept++] = particle;
        }
        _count = kept;
        // Emits particles only for the last part of a very long frame, because earlier ones would already have disappeared.
        seconds = MathF.Min(seconds, _startDelay + _duration + _startLifetime);
        while (isEmitting && seconds > 0) seconds = Emit(seconds, common);
    }

    void FollowObject(float seconds)
    {
        Placement now = ownPlacement;
        float speed = Vector3.Distance(_to.position, now.position) / seconds;
        // A sudden jump in speed is treated as a teleport: particles then aren't spread along the path.
        _from = speed <= _speed * 4 ? _to : now;
        _to = now;
        _speed = speed;
        _step = seconds;
    }

    /// <summary>Emits the particles of the current cycle. Returns the seconds of this frame that are left for the next cycle.</summary>
    float Emit(float seconds, Vector3 common)
    {
        float cycle = MathF.Max(_duration, 0.01f), from = _time, to = MathF.Min(from + seconds, cycle), left = from + seconds - to;
        _time = to;
        if (emission.enabled && to > 0)
        {
            foreach (ParticleBurst burst in emission.bursts)
            {
                if (!(burst.time >= from && burst.time < to)) continue;
                float age = left + to - burst.time;
                // Burst particles are drawn for at least one frame, even if their lifetime is shorter.
                // If the burst repeats within a frame, this applies only to the last repetition.
                if (age >= _startLifetime && (age <= cycle || !_loop)) age = _startLifetime * 0.5f;
                for (int count = Math.Min(burst.count, _maxParticles - _count); count > 0; count--) Add(age, common);
            }
            // Each particle has its own start time, so that slow frames don't emit them in clusters.
            float interval = 1 / emission.perSecond, start = MathF.Max(from, 0);
            _due += (to - start) * emission.perSecond;
            for (; _due >= 1 && _count < _maxParticles; _due--) Add(left + (_due - 1) * interval, common);
            _due -= MathF.Floor(_due);
        }
        if (to < cycle) return 0;
        if (_loop) _time = 0;
        else isEmitting = false;
        return left;
    }

    /// <param name="age">Seconds since the particle was emitted.</param>
    void Add(float age, Vector3 common)
    {
        if (_count >= _maxParticles || age >= _startLifetime) return;
        if (_count == _particles.Length) Array.Resize(ref _particles, Math.Clamp(_count * 2, 16, Math.Max(_maxParticles, 16)));
        shape.Draw(ref _random, out Vector3 position, out Vector3 direction);
        if (_scalingMode == ParticleSystemScalingMode.Shape) position = Vector3.Scale(position, Vector3.Abs(transform.lossyScale));
        Vector3 velocity = direction * _startSpeed;
        float size = _startSize;
        if (_space == ParticleSpace.World)
        {
            Placement own = PlacementAt(age);
            position = own.PlacePoint(position);
            velocity = own.PlaceVector(velocity);
            size *= own.size;
        }
        _particles[_count++] = new Particle
        {
            position = position + (velocity + common) * age, velocity = velocity,
            age = age, lifetime = _startLifetime, size = size, color = _startColor,
        };
    }

    /// <summary>
    /// Estimates where the object was when particles of this age were emitted.
    /// This spreads the particles of a fast object along its path, even at a low frame rate.
    /// </summary>
    Placement PlacementAt(float age)
    {
        float t = Maths.Clamp01(age / _step);
        Quaternion rotation = Quaternion.Lerp(_to.rotation, _from.rotation, t);
        return new(Vector3.Lerp(_to.position, _from.position, t), rotation, _to.scale);
    }
}
