namespace Engine;

/// <summary>A clip under a name in an <see cref="Animation"/>, and how far it is.</summary>
public sealed class AnimationState
{
    readonly Animation _player;
    readonly ClipBinding _binding;
    int _layer;
    /// <summary>A float would come to a stop after some hours of play.</summary>
    double _time;
    /// <summary>Notices up to there were sent.</summary>
    double _heard = AnimationClip.BEGINNING;
    bool _isFresh;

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

    /// <summary>Of two layers that move the same, the higher one is seen.</summary>
    public int layer
    {
        get => _layer;
        set
        {
            _layer = value;
            _player.OrderStates();
        }
    }

    /// <summary>In seconds. A clip that repeats counts on.</summary>
    public float time
    {
        get => (float)_time;
        set
        {
            _time = Time.Limit(value);
            _heard = _time == 0 ? AnimationClip.BEGINNING : _time;
        }
    }

    /// <summary>In lengths of the clip.</summary>
    public float normalizedTime
    {
        get => clip.length > 0 ? time / clip.length : 0;
        set => time = value * clip.length;
    }

    /// <summary>The clip that it was cut from, or else its own.</summary>
    internal AnimationClip source { get; }
    internal bool isPlaying { get; private set; }

    internal void Play()
    {
        _isFresh |= !isPlaying;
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

    internal void PutBack(AnimationState other) => _binding.PutBack(other._binding);

    internal void Advance(float seconds)
    {
        // The first frame shows where it starts.
        if (!_isFresh) _time += Time.LimitStep(seconds * speed);
        _isFresh = false;
        (double before, double now) = (_heard, _time);
        _heard = _time;
        Sample(); // rewinds when it switches its own object off
        clip.CallEvents(_player.sceneObject, before, now, player: _player);
        if (isPlaying && !clip.loops && (speed < 0 ? _time <= 0 : _time >= clip.length)) Stop();
    }
}
