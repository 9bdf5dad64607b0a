using System;
using System.Collections.Generic;

namespace Engine;

public enum ListenerVelocityUpdate { Auto, Fixed, Dynamic }

/// <summary>The point from which sounds with a position are heard. Of several listeners the one that was enabled last counts.</summary>
[Stored]
public sealed partial class AudioListener : Behaviour
{
    static readonly List<AudioListener> s_all = [];
    static float s_volume = 1;

    /// <summary>Kept for scripts that read or set it. It has no effect, because no sound depends on the listener's speed.</summary>
    public ListenerVelocityUpdate velocityUpdateMode;

    /// <summary>Volume of all sounds.</summary>
    public static float volume
    {
        get => s_volume;
        set => AudioDevice.SetListener(s_volume = value);
    }

    /// <summary>
    /// While this is true, all sounds are paused. Afterwards they continue from the same position.
    /// Short sounds that start during the pause are usually dropped.
    /// </summary>
    public static bool pause
    {
        get => AudioDevice.isPaused;
        set => AudioDevice.isPaused = value;
    }

    /// <summary>Copies the last mixed samples of a channel; 0 is the left one.</summary>
    public static void GetOutputData(float[] samples, int channel)
    {
        ArgumentNullException.ThrowIfNull(samples);
        AudioDevice.ReadLatest(samples, channel);
    }

    /// <summary>
    /// Calculates how strong each frequency is in the last mixed samples, in even steps from 0 to half of the sample rate.
    /// </summary>
    /// <param name="samples">Receives the strengths. Its length must be a power of two from 64 to 8192.</param>
    public static void GetSpectrumData(float[] samples, int channel, SpectrumWindow window)
    {
        ArgumentNullException.ThrowIfNull(samples);
        Spectrum.Read(samples, channel, window);
    }

    internal static void UpdatePosition()
    {
        if (s_all.Count == 0) return;
        Transform listener = s_all[^1].owner.rawTransform;
        AudioDevice.SetListener(listener.position, listener.forward, listener.up);
    }

    internal static void ResetListener()
    {
        s_volume = 1;
        AudioDevice.SetListener(default, Vector3.forward, Vector3.up);
    }

    protected override void OnEnable() => s_all.Add(this);
    protected override void OnDisable() => s_all.Remove(this);
}
