using System;

namespace Engine;

/// <summary>Colours are chosen as screens show them; light adds up only as linear amounts.</summary>
public static class LinearLight
{
    public static Color From(Color color) => new(From(color.r), From(color.g), From(color.b), color.a);
    public static Color ToScreen(Color light) => new(ToScreen(light.r), ToScreen(light.g), ToScreen(light.b), light.a);

    // The exact curve, so that a colour comes back as the same byte. Amounts above 1 go on along it.
    static float From(float value) => value <= 0.04045f ? value / 12.92f : MathF.Pow((value + 0.055f) / 1.055f, 2.4f);
    static float ToScreen(float value) => value <= 0.0031308f ? value * 12.92f : 1.055f * MathF.Pow(value, 1 / 2.4f) - 0.055f;
}
