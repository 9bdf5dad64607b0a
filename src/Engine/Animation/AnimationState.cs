namespace Engine;

/// <summary>A clip of an <see cref="Animation"/>, with its name there and its current time.</summary>
public sealed class AnimationState
{
    readonly Animation _player;
    readonly ClipBinding _binding;
    int _layer;
    /// <summary>In seconds. A float would be too coarse to advance after some hours.</summary>
    double _time;
    /// <summary>Events up to this time have been called.</summary>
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

    /// <summary>If two layers animate the same value, the higher one wins.</summary>
    public int layer
    {
        get => _layer;
        set
        {
            _layer = value;
            _player.OrderStates();
        }
    }

    /// <summary>In seconds. It keeps increasing when the clip loops.</summary>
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

    /// <summary>The clip that this one was cut from, otherwise the clip itself.</summary>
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
        // The first frame shows the start, so the time doesn't advance yet.
        if (!_isFirstFrame) _time += Time.LimitStep(seconds * speed);
        _isFirstFrame = false;
        (double previousTime, double currentTime) = (_eventTime, _time);
        _eventTime = _time;
        Sample(); // resets both times if the clip switches its own object off
        clip.CallEvents(_player.sceneObject, previousTime, currentTime, player: _player);
        if (isPlaying && !clip.loops && (speed < 0 ? _time <= 0 : _time >= clip.length)) Stop();
    }
}
