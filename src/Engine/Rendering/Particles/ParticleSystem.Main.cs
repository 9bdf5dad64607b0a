namespace Engine;

public enum ParticleSystemStopAction { None, Disable, Destroy, Callback }

public enum ParticleSystemStopBehavior { StopEmittingAndClear, StopEmitting }

/// <summary>
/// Which scale applies to particles: that of the whole hierarchy, that of their own object alone,
/// or that of the hierarchy, but only for their start positions.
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

    /// <summary>The settings of a particle system. All copies of this struct refer to the same system.</summary>
    public readonly struct MainModule
    {
        readonly ParticleSystem _system;

        internal MainModule(ParticleSystem system) => _system = system;

        /// <summary>Duration of a cycle. All times are in seconds.</summary>
        public float duration { get => _system._duration; set => _system._duration = value; }
        public float startDelay { get => _system._startDelay; set => _system._startDelay = value; }
        public float startLifetime { get => _system._startLifetime; set => _system._startLifetime = value; }
        public float startSpeed { get => _system._startSpeed; set => _system._startSpeed = value; }
        public float startSize { get => _system._startSize; set => _system._startSize = value; }
        public Color startColor { get => _system._startColor; set => _system._startColor = value; }
        public bool loop { get => _system._loop; set => _system._loop = value; }
        /// <summary>Whether the system starts to play whenever its object becomes active.</summary>
        public bool playOnAwake { get => _system._playOnAwake; set => _system._playOnAwake = value; }
        /// <summary>
        /// Maximum number of particles at the same time. When it is reached, no more are emitted until some have disappeared.
        /// </summary>
        public int maxParticles { get => _system._maxParticles; set => _system._maxParticles = value; }
        public ParticleSystemScalingMode scalingMode { get => _system._scalingMode; set => _system._scalingMode = value; }
        /// <summary>Whether particles move with the object or stay in the world.</summary>
        public ParticleSpace space { get => _system._space; set => _system._space = value; }
        /// <summary>
        /// What happens to the object when this system and its child systems have finished.
        /// Child systems that loop forever are ignored.
        /// With <see cref="ParticleSystemStopAction.Callback"/>, the method OnStopped of the object's components is called.
        /// </summary>
        public ParticleSystemStopAction stopAction { get => _system._stopAction; set => _system._stopAction = value; }
    }
}
