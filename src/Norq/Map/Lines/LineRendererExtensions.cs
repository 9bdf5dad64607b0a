using Engine;

namespace Norq;

public static class LineRendererExtensions
{
    static readonly GradientAlphaKey[] s_fade = new GradientAlphaKey[4];

    /// <summary>
    /// Makes the line transparent at both ends and opaque between <paramref name="fin"/> and <paramref name="fout"/>, which are fractions
    /// of its length.
    /// </summary>
    public static void SetGradientFade(this LineRenderer line, float fin, float fout)
    {
        Gradient gradient = line.colorGradient;
        s_fade[0] = new(0, 0);
        s_fade[1] = new(1, fin);
        s_fade[2] = new(1, fout);
        s_fade[3] = new(0, 1);
        gradient.alphaKeys = s_fade;
        line.colorGradient = gradient;
    }

    /// <summary>Gives the whole line one colour.</summary>
    public static void SetColor(this LineRenderer line, Color color)
    {
        var gradient = new Gradient();
        gradient.SetKeys([new GradientColorKey(color, 0)], [new GradientAlphaKey(color.a, 0)]);
        line.colorGradient = gradient;
    }
}
