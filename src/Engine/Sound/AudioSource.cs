namespace Engine;

/// <summary>Plays sounds: its clip, and any number of short ones over each other.</summary>
[Stored]
public sealed partial class AudioSource : Behaviour
{
    [Stored] AudioClip? _clip;

    /// <summary>The group of the mixer that it is heard through; none is as if there were no mixer.</summary>
    public AudioMixerGroup? group;
    /// <summary>0 to 1.</summary>
    public float volume = 1;
    /// <summary>Twice as high is twice as fast.</summary>
    public float pitch = 1;
    /// <summary>The clip begins anew at its end.</summary>
    public bool loop;
    /// <summary>Heard from where the object stands. Otherwise it is the same everywhere.</summary>
    public bool isPlaced;
    /// <summary>How far away it is still as loud as it can be; at twice that it is half as loud.</summary>
    public float reach = 1;

    /// <summary>Another one ends the present one.</summary>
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

    /// <summary>Whether its clip is heard.</summary>
    public bool isPlaying => Sounds.IsPlaying(this);

    /// <summary>From the clip's beginning.</summary>
    public void Play()
    {
        CheckAlive();
        Sounds.Stop(this, onlyClip: true);
        if (clip is { } heard && isActiveAndEnabled) Sounds.Start(this, heard, 1, isClip: true);
    }

    /// <summary>Beside whatever it plays already.</summary>
    /// <param name="scale">Of <see cref="volume"/>.</param>
    public void PlayOneShot(AudioClip clip, float scale = 1)
    {
        CheckAlive();
        if (isActiveAndEnabled) Sounds.Start(this, clip, scale, isClip: false);
    }

    /// <summary>Its clip and all others.</summary>
    public void Stop() => Sounds.Stop(this, onlyClip: false);

    /// <summary>Plays a clip once at a place, without an object.</summary>
    public static void PlayAt(AudioClip clip, Vector3 position, float volume = 1) => Sounds.StartAt(clip, position, volume);

    protected override void OnDisable() => Stop();
}
