namespace Engine;

/// <summary>
/// Playback state of one clip of an <see cref="Animation"/>: the clip's name in that component, its current time, speed and layer.
/// </summary>
public sealed class AnimationState
{
    readonly Animation _player;
    readonly ClipBinding _binding;
    int _layer;
    /// <summary>In seconds. After some hours, a float would be too coarse to add the duration of a frame.</summary>
    double _time;
    /// <summary>Events up to this time have been called or skipped.</summary>
    double _eventTime = AnimationClip.BEGINNING;
    bool _isFirstFrame;

    internal AnimationState(Animation player, string name, AnimationClip clip, AnimationClip source)
    {
        _player = player;
        _binding = new ClipBinding(clip, player.sceneObject);
        this.name = name;
        this.source = source;
    }

    public string name { get; set; }
    public AnimationClip clip => _binding.clip;
    public float speed { get; set; } = 1;

    /// <summary>If clips in two layers animate the same value, the one in the higher layer wins.</summary>
    public int layer
    {
        get => _layer;
        set
        {
            _layer = value;
            _player.OrderStates();
        }
    }

    /// <summary>In seconds. It doesn't return to 0 when the clip loops.</summary>
    public float time
    {
        get => (float)_time;
        set
        {
            _time = Time.Limit(value);
            _eventTime = _time == 0 ? AnimationClip.BEGINNING : _time;
        }
    }

    /// <summary>The time as a multiple of the clip's length.</summary>
    public float normalizedTime
    {
        get => clip.length > 0 ? time / clip.length : 0;
        set => time = value * clip.length;
    }

    /// <summary>The clip that was added to the animation. <see cref="clip"/> is the same clip, or a part that was cut from it.</summary>
    internal AnimationClip source { get; }
    internal bool isPlaying { get; private set; }

    internal void Play()
    {
        _isFirstFrame |= !isPlaying;
        isPlaying = true;
    }

    internal void Stop()
    {
        isPlaying = false;
        time = 0;
    }

    internal void Sample()
    {
        _binding.Refresh();
        _binding.Evaluate(clip.Wrap(_time));
        _binding.Write();
    }

    internal void ResetTo(AnimationState other) => _binding.ResetTo(other._binding);

    internal void Advance(float seconds)
    {
        // The first frame shows the clip where it starts to play, so the time only advances from the second frame on.
        if (!_isFirstFrame) _time += Time.LimitStep(seconds * speed);
        _isFirstFrame = false;
        double previousTime = _eventTime;
        double currentTime = _time;
        _eventTime = _time;
        Sample(); // resets _time and _eventTime if the clip deactivates its own object
        clip.CallEvents(_player.sceneObject, previousTime, currentTime, player: _player);
        if (isPlaying && !clip.loops && (speed < 0 ? _time <= 0 : _time >= clip.length)) Stop();
    }
}
