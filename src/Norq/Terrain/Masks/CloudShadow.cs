using Engine;

namespace Norq;

/// <summary>The clouds of a sky, layer upon layer.</summary>
[Stored]
public sealed partial class CloudShadow : DataAsset
{
    public CloudShadowMask[] masks = [new()];

    public int Count => masks?.Length ?? 0;
    public CloudShadowMask this[int index] => masks[index];
}

/// <summary>One layer of clouds that drifts.</summary>
[Stored]
public sealed partial class CloudShadowMask
{
    /// <summary>How a layer joins those below it: the number of the shader's pass.</summary>
    public enum BlendMode { SUBTRACT, MULTIPLY_INVERSE }

    public bool enabled = true;
    public Texture? texture;
    /// <summary>Tiling in x and y, offset in z and w.</summary>
    public Vector4 textureScaleOffset = new(1, 1, 0, 0);
    public BlendMode blend;
    public float opacity = 1;
    /// <summary>How much of the sky is covered, and how soft the edges are, from 0 to 1.</summary>
    public float coverage = 0.5f, softness = 0.5f;
    /// <summary>Units a second, and where to, in degrees.</summary>
    public float speed = 1, direction;
    /// <summary>How far it has drifted.</summary>
    public Vector2 offset;
}
