using System;

namespace Engine;

/// <summary>A group of sounds whose volume changes together, such as all music.</summary>
[Stored]
public sealed partial class AudioMixerGroup : Object, IStoredHooks
{
    const float SILENCE = -80;

    [Stored] string _path = "";
    /// <summary>The parent's volume also applies to this group.</summary>
    public AudioMixerGroup? parent;
    /// <summary>In decibels: 0 is full volume, -80 is silence.</summary>
    public float volume;
    /// <summary>The name by which scripts can set the volume; empty if they can't.</summary>
    public string parameter = "";

    /// <summary>The gain that a script has set; negative if no script has set one.</summary>
    internal float scriptGain = -1;
    /// <summary>
    /// Gains of the fade to a snapshot: at its start, at its end, and now. The current gain is negative until it is first needed.
    /// </summary>
    float _start, _end, _now = -1;

    /// <summary>Includes the names of the parent groups, as in "Master/Music".</summary>
    public string path
    {
        get => _path;
        set
        {
            _path = value;
            name = value[(value.LastIndexOf('/') + 1)..];
        }
    }

    /// <summary>Factor for the volume of the group's sounds.</summary>
    internal float gain => ownGain * (parent is { isDestroyed: false } above ? above.gain : 1);

    float ownGain => scriptGain >= 0 ? scriptGain : _now >= 0 ? _now : _now = ToGain(volume);

    void IStoredHooks.AfterLoad() => path = _path;

    internal static float ToGain(float decibels) => decibels > SILENCE ? MathF.Pow(10, decibels / 20) : 0;

    internal void FadeTo(float decibels)
    {
        if (_now < 0) _now = ToGain(volume);
        _end = ToGain(decibels);
        _start = _now;
    }

    internal void Fade(float progress) => _now = Maths.Lerp(_start, _end, progress);
}
