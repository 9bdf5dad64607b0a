using System;

namespace Engine;

/// <summary>Sounds whose volume changes together, such as all music.</summary>
[Stored]
public sealed partial class AudioMixerGroup : Object, IStoredHooks
{
    const float SILENCE = -80;

    [Stored] string _path = "";
    /// <summary>Its volume counts for this group too.</summary>
    public AudioMixerGroup? parent;
    /// <summary>In decibels: 0 is full, -80 silence.</summary>
    public float volume;
    /// <summary>The name under which scripts set the volume; empty when they can't.</summary>
    public string parameter = "";

    /// <summary>Set by a script; below 0 it hasn't been.</summary>
    internal float given = -1;
    /// <summary>By snapshot: where the fade began, where it leads, where it is. Below 0 there was none.</summary>
    float _start, _end, _now = -1;

    /// <summary>With the names of the groups above, as in "Master/Music".</summary>
    public string path
    {
        get => _path;
        set
        {
            _path = value;
            name = value[(value.LastIndexOf('/') + 1)..];
        }
    }

    /// <summary>What the volume of its sounds is multiplied by.</summary>
    internal float gain => own * (parent is { isDestroyed: false } above ? above.gain : 1);

    float own => given >= 0 ? given : _now >= 0 ? _now : _now = ToGain(volume);

    void IStoredHooks.AfterLoad() => path = _path;

    internal static float ToGain(float decibels) => decibels > SILENCE ? MathF.Pow(10, decibels / 20) : 0;

    internal void FadeTo(float decibels)
    {
        if (_now < 0) _now = ToGain(volume);
        (_start, _end) = (_now, ToGain(decibels));
    }

    internal void Fade(float progress) => _now = Maths.Lerp(_start, _end, progress);
}
