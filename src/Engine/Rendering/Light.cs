using System.Collections.Generic;

namespace Engine;

/// <summary>The sun: it shines everywhere along its z axis. With several lights, only the one that was enabled first counts.</summary>
[Stored]
public sealed partial class Light : Behaviour
{
    static readonly List<Light> s_all = [];

    public Color color = new(1, 0.88f, 0.74f);
    public float intensity = 2;
    /// <summary>How dark shadows are: 0 for no shadows; 1 leaves only the sky's light.</summary>
    public float shadowStrength = 1;
    /// <summary>Tiled texture that the light is multiplied by, such as shadows of clouds. It is projected from straight above.</summary>
    public Texture? cookie;
    /// <summary>Size of one repetition of the cookie in world units.</summary>
    public float cookieSize = 10;
    public Vector2 cookieOffset;

    public static Light? sun => s_all.Count > 0 ? s_all[0] : null;

    protected override void OnEnable() => s_all.Add(this);
    protected override void OnDisable() => s_all.Remove(this);
}
