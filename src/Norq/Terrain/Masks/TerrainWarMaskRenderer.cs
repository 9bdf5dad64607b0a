using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>The fog over what the player hasn't seen of the map. Revealers lift it where they are.</summary>
[Stored]
public sealed partial class TerrainWarMaskRenderer : Engine.Behaviour
{
    /// <summary>Lifts the fog while it is one of <see cref="CreateRevealer(Vector3, float)"/>'s.</summary>
    public sealed class Revealer
    {
        /// <summary>x and z, then the radius and -1, or the width and depth of a rectangle.</summary>
        internal Vector4 data;

        public Revealer(Vector3 translation, float radius) => data = new Vector4(translation.x, translation.z, radius, -1);
        public Revealer(Vector3 translation, Vector2 size) => data = new Vector4(translation.x, translation.z, size.x, size.y);

        public Vector3 Translation { set => (data.x, data.y) = (value.x, value.z); }
        public float Radius { set => (data.z, data.w) = (value, -1); }
        public Vector2 Size { set => (data.z, data.w) = (value.x, value.y); }
    }

    static readonly List<TerrainWarMaskRenderer> s_instances = [];
    static readonly HashSet<Revealer> s_revealers = [];

    /// <summary>Also keeps what was ever seen.</summary>
    public bool accumulateVisibilities;
    public Material? material;
    /// <summary>Seconds from one look at the revealers to the next, and until a change is wholly seen.</summary>
    public float updateFrequency = 0.25f, textureBlendTime = 0.25f;
    /// <summary>The mask has a texel for every 1 &lt;&lt; downgrade units.</summary>
    public int downgrade = 1;
    /// <summary>How far revealers are shifted, in units.</summary>
    public Vector2 offset = new(1.5f, 1.5f);

    /// <summary>The first that is on, or none.</summary>
    public static TerrainWarMaskRenderer? Instance => s_instances.Count > 0 ? s_instances[0] : null;

    public static Revealer CreateRevealer(Vector3 translation, float radius) => Register(new Revealer(translation, radius));
    public static Revealer CreateRevealer(Vector3 translation, Vector2 size) => Register(new Revealer(translation, size));

    public static void RemoveRevealer(Revealer? revealer)
    {
        if (revealer is not null) s_revealers.Remove(revealer);
    }

    /// <summary>Between two levels of detail the fog's pattern goes over from one size to another.</summary>
    public void SetCrossFade(float fromTileScale, float toTileScale, float crossFade) { }
    /// <summary>Looks at the revealers in the next frame.</summary>
    public void ForceUpdate() { }

    protected override void OnEnable() => s_instances.Add(this);
    protected override void OnDisable() => s_instances.Remove(this);

    static Revealer Register(Revealer revealer)
    {
        s_revealers.Add(revealer);
        return revealer;
    }
}
