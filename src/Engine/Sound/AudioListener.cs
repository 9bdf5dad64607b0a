using System;
using System.Collections.Generic;

namespace Engine;

public enum ListenerVelocityUpdate { Auto, Fixed, Dynamic }

/// <summary>The ear. Sounds that have a place are heard from where the one that was switched on last stands.</summary>
[Stored]
public sealed partial class AudioListener : Behaviour
{
    static readonly List<AudioListener> s_all = [];
    static float s_volume = 1;

    /// <summary>Nothing here depends on speed: this is kept for whoever asks.</summary>
    public ListenerVelocityUpdate velocityUpdateMode;

    /// <summary>Of everything.</summary>
    public static float volume
    {
        get => s_volume;
        set => AudioDevice.SetListener(s_volume = value);
    }

    /// <summary>All sounds wait, and go on where they were. Short ones that would begin meanwhile are never heard.</summary>
    public static bool pause
    {
        get => AudioDevice.isPaused;
        set => AudioDevice.isPaused = value;
    }

    /// <summary>The last samples that were mixed for a channel, 0 being the left one.</summary>
    public static void GetOutputData(float[] samples, int channel)
    {
        ArgumentNullException.ThrowIfNull(samples);
        AudioDevice.ReadLatest(samples, channel);
    }

    /// <summary>How strong each frequency is in what was mixed last, from 0 to half the sample rate in even steps.</summary>
    /// <param name="samples">A power of two from 64 to 8192 of them.</param>
    public static void GetSpectrumData(float[] samples, int channel, SpectrumWindow window)
    {
        ArgumentNullException.ThrowIfNull(samples);
        Spectrum.Read(samples, channel, window);
    }

    internal static void Place()
    {
        if (s_all.Count == 0) return;
        Transform ear = s_all[^1].owner.rawTransform;
        AudioDevice.SetListener(ear.position, ear.forward, ear.up);
    }

    internal static void ForgetPlace()
    {
        s_volume = 1;
        AudioDevice.SetListener(default, Vector3.forward, Vector3.up);
    }

    protected override void OnEnable() => s_all.Add(this);
    protected override void OnDisable() => s_all.Remove(this);
}
