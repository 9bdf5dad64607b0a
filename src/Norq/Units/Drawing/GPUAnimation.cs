using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Components that control how a unit is drawn.

/// <summary>Selects which of the figure's materials and meshes a unit is drawn with.</summary>
public struct GPUAnimationRenderer : IComponent, IEquatable<GPUAnimationRenderer>, IComparable<GPUAnimationRenderer>
{
    public const int MASK_MATERIAL = 15, MASK_MATERIAL_SHIFT = 0, MASK_MESH = 48, MASK_MESH_SHIFT = 4;
    public const int MASK_DRAW_BEHIND = 64, MASK_DRAW_BEHIND_SHIFT = 6, MASK_OUTLINE = 128, MASK_OUTLINE_SHIFT = 7;
    public const int MATERIAL_DRAWBEHIND = 0, MATERIAL_NORMAL = 1, MATERIAL_OUTLINE = 2;

    public byte mask;

    public int Material { readonly get => Get(MASK_MATERIAL, MASK_MATERIAL_SHIFT); set => Set(MASK_MATERIAL, MASK_MATERIAL_SHIFT, value); }
    public int Mesh { readonly get => Get(MASK_MESH, MASK_MESH_SHIFT); set => Set(MASK_MESH, MASK_MESH_SHIFT, value); }
    /// <summary>Whether the unit is also drawn where other objects are in front of it.</summary>
    public bool DrawBehind
    {
        readonly get => Get(MASK_DRAW_BEHIND, 0) != 0;
        set => Set(MASK_DRAW_BEHIND, MASK_DRAW_BEHIND_SHIFT, value ? 1 : 0);
    }
    public bool Outline { readonly get => Get(MASK_OUTLINE, 0) != 0; set => Set(MASK_OUTLINE, MASK_OUTLINE_SHIFT, value ? 1 : 0); }

    public readonly bool Equals(GPUAnimationRenderer other) => mask == other.mask;
    public override readonly bool Equals(object? other) => other is GPUAnimationRenderer renderer && Equals(renderer);
    public override readonly int GetHashCode() => mask;
    /// <summary>Sorts by mask in descending order.</summary>
    public readonly int CompareTo(GPUAnimationRenderer other) => other.mask.CompareTo(mask);

    readonly int Get(int bits, int shift) => (mask & bits) >> shift;
    void Set(int bits, int shift, int value) => mask = (byte)(mask & ~bits | value << shift & bits);
}

/// <summary>The clip that a unit plays, and a second one that is blended in.</summary>
public struct GPUAnimationController : IComponent
{
    public UnitAnimatorBlob.ClipInfo clip, blendclip;
    /// <summary>Weight of <see cref="blendclip"/>.</summary>
    public float blend;
    /// <summary>Playback time in seconds, which is the same for <see cref="clip"/> and <see cref="blendclip"/>.</summary>
    public float times;

    public readonly int GetFrame() => clip.GetFrame(times);
    public readonly int GetBlendFrame() => blendclip.GetFrame(times);
    public readonly bool IsDone => Numbers.ToInt32(times * GPUAnimationData.FRAMES_PER_SECONDS) >= clip.Len;

    public void SetNormalizedTime(float t) => times = (t >= 0 ? Math.Min(t, 1) : t < 0 ? 0 : 1) * clip.duration;

    /// <summary>Starts a clip. Returns false if it has no frames: the current clip then continues.</summary>
    public bool TryPlay(UnitAnimatorBlob.ClipInfo next, float time)
    {
        if (next.Len == 0) return false;
        this = new GPUAnimationController { clip = next, times = time };
        return true;
    }
}

/// <summary>
/// The transition from a unit's previous pose to its current one. Frames are rows of the figure's animation texture, and clips are
/// identified by their first frame.
/// </summary>
public struct GPUAnimationTransition : IComponent
{
    public ushort clip, blendclip;
    public ushort frame, blendFrame;
    public Half blend;
    public ushort lastFrame, lastBlendFrame;
    public Half lastBlend;
    /// <summary>Weight of the new pose, from 0 to 1.</summary>
    public float value;
    public float dissolve;
}

/// <summary>World rotation of the turret.</summary>
public struct GPUAnimationAttachment : IComponent
{
    public Quaternion rotation;
}

/// <summary>A colour that is added to the figure. Alpha is the figure's opacity.</summary>
public struct GPUAnimationColor : IComponent
{
    public Color32 value;
}

/// <summary>The unit's team colour.</summary>
public struct GPUAnimationColorPalette : IComponent
{
    public Color32 value;
}
