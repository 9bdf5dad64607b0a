using System;
using Engine;

namespace Norq;

/// <summary>A figure with all its clips baked into one texture: a row a frame, three pixels a bone.</summary>
[Stored]
public sealed partial class GPUAnimationData : DataAsset
{
    public const int FRAMES_PER_SECONDS = 30;

    [Stored]
    public partial struct ClipEvent
    {
        public float time;
        public string name;
    }

    [Stored]
    public partial struct ClipInfo : IEquatable<ClipInfo>
    {
        public string name;
        public int id;
        /// <summary>The first frame and their number.</summary>
        public int from, len;
        public ClipEvent[] events;

        public readonly float duration => (float)len / FRAMES_PER_SECONDS;

        public readonly bool Equals(ClipInfo other) => name == other.name && from == other.from && len == other.len;
        public override readonly bool Equals(object? other) => other is ClipInfo clip && Equals(clip);
        public override readonly int GetHashCode() => ((name?.GetHashCode() ?? 0) * 397 ^ from) * 397 ^ len;
    }

    /// <summary>0 shows the figure through what hides it, 1 doesn't, 2 draws its outline.</summary>
    public Material?[] materials = [];
    /// <summary>0 is the body, 1 what turns on it.</summary>
    public Mesh?[] meshes = [];
    /// <summary>The bone that each mesh hangs on; negative for none.</summary>
    public int[] meshBoneIndices = [];
    public ClipInfo[] clips = [];
    /// <summary>The middle, and in w the radius.</summary>
    public Vector4 bounds;
    public string[] bonePaths = [];
    public Texture2D? animTexture;
    /// <summary>Clips change at once.</summary>
    public bool disableBlend;

    /// <summary>Seconds; 0 for a clip that isn't there.</summary>
    public float GetAnimationTime(string name)
    {
        foreach (ClipInfo clip in clips)
            if (clip.name == name) return clip.duration;
        return 0;
    }
}
