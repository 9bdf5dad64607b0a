using System.Collections.Generic;

namespace Engine;

/// <summary>Ambient light, background colours and fog. Without an enabled sky, the default values apply.</summary>
[Stored]
public sealed partial class Sky : Behaviour
{
    static readonly List<Sky> s_all = [];
    static readonly Sky s_plain = new();

    /// <summary>Ambient light from above and from below.</summary>
    public Color skyLight = new(0.62f, 0.70f, 0.82f), groundLight = new(0.42f, 0.38f, 0.36f);
    /// <summary>Background colours of cameras that clear to the sky.</summary>
    public Color top = new(0.36f, 0.52f, 0.70f), horizon = new(0.86f, 0.72f, 0.60f), bottom = new(0.20f, 0.22f, 0.26f);
    /// <summary>Colour of the fog. Its alpha is the maximum density.</summary>
    public Color fog = new(0.6f, 0.64f, 0.7f, 0);
    public float fogStart = 50, fogEnd = 500;

    internal static Sky current => s_all.Count > 0 ? s_all[0] : s_plain;

    protected override void OnEnable() => s_all.Add(this);
    protected override void OnDisable() => s_all.Remove(this);
}
