using System;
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

    public void Advance(float size, float speedModifier, float directionModifier, float deltaTime)
    {
        float angle = (direction + directionModifier) * Maths.DEG_TO_RAD, way = speed * speedModifier * deltaTime / size;
        offset += new Vector2(textureScaleOffset.x * MathF.Cos(angle), textureScaleOffset.y * MathF.Sin(angle)) * way;
        // By whole pictures, so that nobody sees it.
        float back = MathF.Max(MathF.Floor(size), 1);
        if (offset.x >= size) offset.x -= back;
        if (offset.y >= size) offset.y -= back;
    }

    /// <summary>The drift, the coverage and the softness.</summary>
    public Vector4 GetParameters(float coverageModifier, float softnessModifier) =>
        new(offset.x, offset.y, Maths.Clamp01(coverage + coverageModifier), Maths.Clamp01(softness + softnessModifier));

    /// <summary>Less towards evening: none below the threshold.</summary>
    /// <param name="angleToHorizon">The sun's, in degrees.</param>
    public float GetOpacity(float opacityModifier, float angleToHorizon, float threshold, float fade) =>
        Maths.Clamp01((angleToHorizon - threshold) / fade) * opacity * opacityModifier;
}
