using Engine;

namespace Norq;

/// <summary>Lets the shadows of clouds drift over the map, as a picture that the sun shines through.</summary>
[Stored, Requires(typeof(Light))]
public sealed partial class CloudShadowRenderer : Engine.Behaviour
{
    /// <summary>The map's own share, for all renderers.</summary>
    public static float GlobalOpacity = 1;

    static CloudShadowRenderer? s_instance;

    /// <summary>The one that was switched on last, or none.</summary>
    public static CloudShadowRenderer? Instance => s_instance == null ? null : s_instance;

    public CloudShadow? shadow;
    /// <summary>Units of the world that the picture covers before it repeats.</summary>
    public float size = 100;
    /// <summary>The picture's side, from 2 to 1024.</summary>
    public int resolution = 512;
    public float opacity = 1;
    /// <summary>Added to those of each layer.</summary>
    public float coverage, softness;
    /// <summary>Multiplied into each layer's, and added to each layer's.</summary>
    public float speed = 1, direction;
    /// <summary>From this angle of the sun above the horizon on shadows fade in, over so many more degrees.</summary>
    public float horizonAngleThreshold = 10, horizonAngleFade = 10;

    protected override void OnEnable() => s_instance = this;

    protected override void OnDisable()
    {
        if (s_instance == this) s_instance = null;
    }
}
