using System.Collections.Generic;

namespace Engine;

/// <summary>The light that comes from everywhere, what is seen where nothing stands, and haze. Without one there is a plain day.</summary>
[Stored]
public sealed partial class Sky : Behaviour
{
    static readonly List<Sky> s_all = [];
    static readonly Sky s_plain = new();

    /// <summary>Light from above and from below.</summary>
    public Color skyLight = new(0.62f, 0.70f, 0.82f), groundLight = new(0.42f, 0.38f, 0.36f);
    /// <summary>What cameras show that clear to the sky.</summary>
    public Color top = new(0.36f, 0.52f, 0.70f), horizon = new(0.86f, 0.72f, 0.60f), bottom = new(0.20f, 0.22f, 0.26f);
    /// <summary>Alpha is how much of it there is at most.</summary>
    public Color fog = new(0.6f, 0.64f, 0.7f, 0);
    public float fogStart = 50, fogEnd = 500;

    internal static Sky current => s_all.Count > 0 ? s_all[0] : s_plain;

    protected override void OnEnable() => s_all.Add(this);
    protected override void OnDisable() => s_all.Remove(this);
}
