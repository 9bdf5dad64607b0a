using System;

namespace Engine;

/// <summary>Converts colours between sRGB values, which screens show, and linear light, whose amounts can be added.</summary>
public static class LinearLight
{
    public static Color From(Color color) => new(From(color.r), From(color.g), From(color.b), color.a);
    public static Color ToScreen(Color light) => new(ToScreen(light.r), ToScreen(light.g), ToScreen(light.b), light.a);

    // Exact sRGB curves, so that converting a colour to linear light and back returns the same byte. They continue for values above 1.
    static float From(float value) => value <= 0.04045f ? value / 12.92f : MathF.Pow((value + 0.055f) / 1.055f, 2.4f);
    static float ToScreen(float value) => value <= 0.0031308f ? value * 12.92f : 1.055f * MathF.Pow(value, 1 / 2.4f) - 0.055f;
}
