using Engine;

namespace Norq;

/// <summary>A ring of tiles around its object.</summary>
[Stored]
public sealed partial class TileCircle : Engine.Behaviour
{
    public float radius = 1;
    /// <summary>From one tile to the next, along the ring.</summary>
    public float perLen = 0.2f;
    public SceneObject? template;

    public TileCircle SetRadius(float radius)
    {
        this.radius = radius;
        return this;
    }

    public TileCircle SetPerLen(float length)
    {
        perLen = length;
        return this;
    }

    /// <summary>Lays the tiles anew.</summary>
    public TileCircle Refresh() => this;
}
