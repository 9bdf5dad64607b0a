using System;
using System.Collections.Generic;

namespace Engine;

struct Particle
{
    // Position and velocity are in the object's space or in world space, depending on the system's settings.
    public Vector3 position, velocity;
    public float age, lifetime, size;
    public Color color;
}

/// <summary>Emits many small images and moves them. The renderer on the same object draws them.</summary>
[Stored, Requires(typeof(ParticleRenderer))]
public sealed partial class ParticleSystem : Component, IReusable
{
    public ParticleEmission emission = new();
    public ParticleShape shape = new();
    public ParticleVelocity velocityOverLifetime = new();
    /// <summary>Colour of a particle over its lifetime; multiplied by the start colour.</summary>
    public Gradient? colorOverLifetime;
    /// <summary>Size of a particle over its lifetime; multiplied by the start size.</summary>
    public AnimationCurve? sizeOverLifetime;

    Particle[] _particles = [];
    int _count;
    RandomState _random;
    /// <summary>Seconds since the start of the cycle; negative during the start delay.</summary>
    float _time;
    /// <summary>Emission carried over to the next frame, as a fraction of a particle.</summary>
    float _due;
    bool _isPlaying;
    ParticleRenderer? _renderer;

    public int particleCount => _count;
    /// <summary>Whether new particles are emitted, now or after the start delay.</summary>
    public bool isEmitting { get; private set; }
    /// <summary>Whether the system plays. After the emission has ended, this stays true at least until the last particle is gone.</summary>
    public bool isPlaying => _isPlaying;

    internal ReadOnlySpan<Particle> particles => _particles.AsSpan(0, _count);

    /// <summary>Starts from the beginning, unless the system is already emitting.</summary>
    public void Play(bool withChildren = true)
    {
        if (withChildren) ForAll(static system => system.Play(false));
        else if (!isEmitting)
        {
            isEmitting = _isPlaying = true;
            _time = -_startDelay;
            _due = 0;
            _speed = -1;
            if (_random.state == 0) _random = new RandomState((uint)MainRandom.Range(1, int.MaxValue));
        }
    }

    public void Stop(bool withChildren = true, ParticleSystemStopBehavior stopBehavior = ParticleSystemStopBehavior.StopEmitting)
    {
        if (withChildren && stopBehavior == ParticleSystemStopBehavior.StopEmitting) ForAll(static system => system.Stop(false));
        else if (withChildren) ForAll(static system => system.Stop(false, ParticleSystemStopBehavior.StopEmittingAndClear));
        else
        {
            isEmitting = false;
            if (stopBehavior == ParticleSystemStopBehavior.StopEmittingAndClear) Clear();
        }
    }

    protected override void OnEnable()
    {
        _renderer = GetComponent<ParticleRenderer>();
        if (_renderer != null) _renderer.system = this;
        if (_playOnAwake) Play(false);
    }

    /// <summary>Activates a reused object again if its stop action has deactivated it.</summary>
    void IReusable.Reset(Component? template, Transform copy)
    {
        if (_stopAction == ParticleSystemStopAction.Disable && template is { sceneObject.activeSelf: true }) sceneObject.SetActive(true);
    }

    protected override void OnDisable()
    {
        isEmitting = _isPlaying = false;
        Clear();
    }

    protected override void OnLateUpdate()
    {
        if (!_isPlaying) return;
        Advance(Time.deltaTime);
        if (_renderer != null) _renderer.MarkMoved();
        if (!isEmitting && _count == 0 && !MustWait()) Finish();
    }

    void Clear()
    {
        _count = 0;
        if (_renderer != null) _renderer.MarkMoved();
    }

    /// <summary>
    /// Whether the stop action must wait for child systems, such as the smoke of a muzzle flash. Systems that loop forever are ignored.
    /// </summary>
    bool MustWait()
    {
        if (_stopAction == ParticleSystemStopAction.None) return false;
        List<ParticleSystem> systems = Scratch<ParticleSystem>.Rent();
        GetComponentsInChildren(false, systems);
        bool isAwaited = false;
        foreach (ParticleSystem system in systems)
            isAwaited |= !ReferenceEquals(system, this) && system._isPlaying && !(system._loop && system.isEmitting);
        Scratch<ParticleSystem>.Return(systems);
        return isAwaited;
    }

    void Finish()
    {
        _isPlaying = false;
        switch (_stopAction)
        {
            case ParticleSystemStopAction.Disable:
                sceneObject.SetActive(false);
                break;
            case ParticleSystemStopAction.Destroy:
                Destroy(sceneObject);
                break;
            case ParticleSystemStopAction.Callback:
                sceneObject.Notify("OnStopped");
                break;
        }
    }

    void ForAll(Action<ParticleSystem> action)
    {
        List<ParticleSystem> systems = Scratch<ParticleSystem>.Rent();
        GetComponentsInChildren(true, systems);
        foreach (ParticleSystem system in systems) action(system);
        Scratch<ParticleSystem>.Return(systems);
    }
}
