namespace Engine;

/// <summary>Plays its clip, and short sounds at the same time.</summary>
[Stored]
public sealed partial class AudioSource : Behaviour
{
    [Stored] AudioClip? _clip;

    /// <summary>The mixer group whose volume applies to the sounds; null if there is none.</summary>
    public AudioMixerGroup? group;
    /// <summary>0 to 1.</summary>
    public float volume = 1;
    /// <summary>Speed factor: 2 plays sounds twice as fast and an octave higher.</summary>
    public float pitch = 1;
    /// <summary>Whether the clip restarts at its end.</summary>
    public bool loop;
    /// <summary>Whether sounds come from the object's position. Otherwise they sound the same wherever the listener is.</summary>
    public bool isPlaced;
    /// <summary>Distance up to which sounds have their full volume. At twice this distance they have half the volume.</summary>
    public float reach = 1;

    /// <summary>Setting another clip stops the current one.</summary>
    public AudioClip? clip
    {
        get => _clip == null ? null : _clip;
        set
        {
            if (ReferenceEquals(_clip, value)) return;
            Sounds.Stop(this, onlyClip: true);
            _clip = value;
        }
    }

    /// <summary>Whether the clip is playing, or waits for a free voice.</summary>
    public bool isPlaying => Sounds.IsPlaying(this);

    /// <summary>Plays the clip from its beginning.</summary>
    public void Play()
    {
        CheckAlive();
        Sounds.Stop(this, onlyClip: true);
        if (clip is { } heard && isActiveAndEnabled) Sounds.Start(this, heard, 1, isClip: true);
    }

    /// <summary>Plays a short sound in addition to all that the source is already playing.</summary>
    /// <param name="scale">Factor for <see cref="volume"/>.</param>
    public void PlayOneShot(AudioClip clip, float scale = 1)
    {
        CheckAlive();
        if (isActiveAndEnabled) Sounds.Start(this, clip, scale, isClip: false);
    }

    /// <summary>Stops the clip and all short sounds.</summary>
    public void Stop() => Sounds.Stop(this, onlyClip: false);

    /// <summary>Plays a clip once at a position, without an audio source.</summary>
    public static void PlayAt(AudioClip clip, Vector3 position, float volume = 1) => Sounds.StartAt(clip, position, volume);

    protected override void OnDisable() => Stop();
}
