using System;
using Engine;

namespace Norq;

/// <summary>The clouds of a sky, in several layers.</summary>
[Stored]
public sealed partial class CloudShadow : DataAsset
{
    public CloudShadowMask[] masks = [new()];

    public int Count => masks?.Length ?? 0;
    public CloudShadowMask this[int index] => masks[index];
}

/// <summary>One drifting layer of clouds.</summary>
[Stored]
public sealed partial class CloudShadowMask
{
    /// <summary>How a layer is combined with the previous ones. The value is the index of the shader's pass.</summary>
    public enum BlendMode { SUBTRACT, MULTIPLY_INVERSE }

    public bool enabled = true;
    public Texture? texture;
    /// <summary>Tiling in x and y, offset in z and w.</summary>
    public Vector4 textureScaleOffset = new(1, 1, 0, 0);
    public BlendMode blend;
    public float opacity = 1;
    /// <summary>How much of the sky is covered, and how soft the edges are, from 0 to 1.</summary>
    public float coverage = 0.5f, softness = 0.5f;
    /// <summary>Speed in units per second, and direction in degrees.</summary>
    public float speed = 1, direction;
    /// <summary>How far the texture has drifted, in texture coordinates.</summary>
    public Vector2 offset;

    public void Advance(float size, float speedModifier, float directionModifier, float deltaTime)
    {
        float angle = (direction + directionModifier) * Maths.DEG_TO_RAD, distance = speed * speedModifier * deltaTime / size;
        offset += new Vector2(textureScaleOffset.x * MathF.Cos(angle), textureScaleOffset.y * MathF.Sin(angle)) * distance;
        // Keeps positive offsets small. Going back by a whole number of textures makes no visible difference.
        float back = MathF.Max(MathF.Floor(size), 1);
        if (offset.x >= size) offset.x -= back;
        if (offset.y >= size) offset.y -= back;
    }

    /// <summary>Returns the offset, the coverage and the softness, for the shader.</summary>
    public Vector4 GetParameters(float coverageModifier, float softnessModifier) =>
        new(offset.x, offset.y, Maths.Clamp01(coverage + coverageModifier), Maths.Clamp01(softness + softnessModifier));

    /// <summary>Returns the opacity of the shadows. It decreases while the sun sets, and is 0 if the sun is below the threshold.</summary>
    /// <param name="angleToHorizon">Angle of the sun above the horizon, in degrees.</param>
    public float GetOpacity(float opacityModifier, float angleToHorizon, float threshold, float fade) =>
        Maths.Clamp01((angleToHorizon - threshold) / fade) * opacity * opacityModifier;
}
