using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Controls the volumes of groups of sounds. It can fade to snapshots, which contain volumes for the groups.</summary>
[Stored]
public sealed partial class AudioMixer : Object
{
    static readonly List<AudioMixer> s_fading = [];

    /// <summary>Each group should come after its parent, so that <see cref="FindGroup"/> finds the parent first.</summary>
    public AudioMixerGroup[] groups = [];
    public MixerSnapshot[] snapshots = [];

    float _time, _duration;

    /// <summary>Finds the first group whose path contains the given text.</summary>
    public AudioMixerGroup? FindGroup(string path)
    {
        foreach (AudioMixerGroup group in groups)
            if (group.path.Contains(path, StringComparison.Ordinal)) return group;
        return null;
    }

    /// <summary>
    /// Sets the volume of the groups with this parameter name, in decibels. From then on snapshots have no effect on these groups.
    /// </summary>
    public void SetFloat(string parameter, float value)
    {
        bool isKnown = false;
        foreach (AudioMixerGroup group in groups)
        {
            if (group.parameter.Length == 0 || group.parameter != parameter) continue;
            group.scriptGain = AudioMixerGroup.ToGain(value);
            isKnown = true;
        }
        if (!isKnown) Log.Warning("AudioMixer", $"{name} has no parameter \"{parameter}\".");
    }

    public MixerSnapshot? FindSnapshot(string name)
    {
        foreach (MixerSnapshot snapshot in snapshots)
            if (snapshot.name == name) return snapshot;
        return null;
    }

    /// <param name="seconds">Duration of the fade in real time.</param>
    public void TransitionTo(MixerSnapshot snapshot, float seconds)
    {
        for (int i = 0; i < groups.Length; i++) groups[i].FadeTo(i < snapshot.volumes.Length ? snapshot.volumes[i] : groups[i].volume);
        _time = 0;
        _duration = seconds;
        if (!s_fading.Contains(this)) s_fading.Add(this);
        if (!(seconds > 0)) Fade(0);
    }

    internal static void AdvanceAll(float seconds)
    {
        for (int i = s_fading.Count - 1; i >= 0; i--)
            if (s_fading[i].isDestroyed || !s_fading[i].Fade(seconds)) s_fading.RemoveAt(i);
    }

    internal static void ResetAll() => s_fading.Clear();

    bool Fade(float seconds)
    {
        _time += seconds;
        float progress = _time < _duration ? _time / _duration : 1;
        foreach (AudioMixerGroup group in groups) group.Fade(progress);
        return progress < 1;
    }
}

/// <summary>Volumes for the groups of a mixer in decibels, in the order of the groups.</summary>
[Stored]
public sealed partial class MixerSnapshot
{
    public string name = "";
    public float[] volumes = [];
}
