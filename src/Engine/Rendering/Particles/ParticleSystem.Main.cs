namespace Engine;

public enum ParticleSystemStopAction { None, Disable, Destroy, Callback }

public enum ParticleSystemStopBehavior { StopEmittingAndClear, StopEmitting }

/// <summary>
/// Which scale particles follow: that of the whole hierarchy, that of their own object, or only the place where they start.
/// </summary>
public enum ParticleSystemScalingMode { Hierarchy, Local, Shape }

public enum ParticleSpace { Local, World }

public sealed partial class ParticleSystem
{
    [Stored] float _duration = 5, _startDelay, _startLifetime = 5, _startSpeed = 5, _startSize = 1;
    [Stored] Color _startColor = Color.white;
    [Stored] bool _loop = true, _playOnAwake = true;
    [Stored] int _maxParticles = 10000;
    [Stored] ParticleSystemScalingMode _scalingMode = ParticleSystemScalingMode.Local;
    [Stored] ParticleSpace _space;
    [Stored] ParticleSystemStopAction _stopAction;

    public MainModule main => new(this);

    /// <summary>The settings of a particle system. It only points to that, so a change through any copy counts.</summary>
    public readonly struct MainModule
    {
        readonly ParticleSystem _system;

        internal MainModule(ParticleSystem system) => _system = system;

        /// <summary>Of a cycle, in seconds, like the others.</summary>
        public float duration { get => _system._duration; set => _system._duration = value; }
        public float startDelay { get => _system._startDelay; set => _system._startDelay = value; }
        public float startLifetime { get => _system._startLifetime; set => _system._startLifetime = value; }
        public float startSpeed { get => _system._startSpeed; set => _system._startSpeed = value; }
        public float startSize { get => _system._startSize; set => _system._startSize = value; }
        public Color startColor { get => _system._startColor; set => _system._startColor = value; }
        public bool loop { get => _system._loop; set => _system._loop = value; }
        /// <summary>Whether it plays whenever its object becomes active.</summary>
        public bool playOnAwake { get => _system._playOnAwake; set => _system._playOnAwake = value; }
        /// <summary>At once. A steady stream that needs more comes in waves.</summary>
        public int maxParticles { get => _system._maxParticles; set => _system._maxParticles = value; }
        public ParticleSystemScalingMode scalingMode { get => _system._scalingMode; set => _system._scalingMode = value; }
        /// <summary>Whether particles move with the object or stay in the world.</summary>
        public ParticleSpace space { get => _system._space; set => _system._space = value; }
        /// <summary>
        /// What happens to the object when the system has stopped and its last particle is gone, and those of its children.
        /// Callback calls OnStopped by name.
        /// </summary>
        public ParticleSystemStopAction stopAction { get => _system._stopAction; set => _system._stopAction = value; }
    }
}
