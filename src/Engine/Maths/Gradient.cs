/*
 * Stores colour keys and opacity keys in separate arrays and samples them at a given time. Both
 * property setters go through SetKeys, which keeps the arrays non-empty and sorted by time.
 * Evaluate relies on this when it searches each array for the keys around the time and mixes them
 * by the share from Fraction.
 */
using System;

namespace Engine;

public record struct GradientColorKey(Color color, float time);

public record struct GradientAlphaKey(float alpha, float time);

public enum GradientMode { Blend, Fixed }

/// <summary>Colours for times from 0 to 1. Opacity has separate keys. A new gradient is opaque white.</summary>
public sealed class Gradient
{
    GradientColorKey[] _colorKeys = [new(Color.white, 0), new(Color.white, 1)];
    GradientAlphaKey[] _alphaKeys = [new(1, 0), new(1, 1)];

    /// <summary>Fixed uses the colour of the next key instead of blending.</summary>
    public GradientMode mode;

    /// <summary>Returns a copy. Assigned keys are sorted by time.</summary>
    public GradientColorKey[] colorKeys { get => (GradientColorKey[])_colorKeys.Clone(); set => SetKeys(value, _alphaKeys); }
    public GradientAlphaKey[] alphaKeys { get => (GradientAlphaKey[])_alphaKeys.Clone(); set => SetKeys(_colorKeys, value); }

    public void SetKeys(GradientColorKey[] colorKeys, GradientAlphaKey[] alphaKeys)
    {
        if (colorKeys.Length == 0 || alphaKeys.Length == 0) throw new ArgumentException("A gradient needs a colour key and an alpha key.");
        // Sorting copies leaves the caller's arrays in their order.
        _colorKeys = (GradientColorKey[])colorKeys.Clone();
        _alphaKeys = (GradientAlphaKey[])alphaKeys.Clone();
        Array.Sort(_colorKeys, static (a, b) => a.time.CompareTo(b.time));
        Array.Sort(_alphaKeys, static (a, b) => a.time.CompareTo(b.time));
    }

    public Color Evaluate(float time)
    {
        time = Maths.Clamp01(time);
        // Stops at the first key at or after the time, else at the last key. With keys at 0.2 and
        // 0.6, time 0.3 gives next = 1 and a fraction of 0.25.
        int next = 0;
        while (next < _colorKeys.Length - 1 && _colorKeys[next].time < time) next++;
        GradientColorKey to = _colorKeys[next], from = _colorKeys[Math.Max(next - 1, 0)];
        Color color = Color.Lerp(from.color, to.color, Fraction(from.time, to.time, time));

        next = 0;
        while (next < _alphaKeys.Length - 1 && _alphaKeys[next].time < time) next++;
        GradientAlphaKey toAlpha = _alphaKeys[next], fromAlpha = _alphaKeys[Math.Max(next - 1, 0)];
        // Replaces the alpha mixed from the colour keys, which therefore has no effect.
        color.a = Maths.Lerp(fromAlpha.alpha, toAlpha.alpha, Fraction(fromAlpha.time, toAlpha.time, time));
        return color;
    }

    /// <summary>
    /// 1 selects the later key. For equal times, InverseLerp would return 0 and select the earlier
    /// one.
    /// </summary>
    float Fraction(float from, float to, float time) => mode == GradientMode.Fixed || from == to ? 1 : Maths.InverseLerp(from, to, time);
}
