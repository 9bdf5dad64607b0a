using System;
using System.Linq;
using Engine;

namespace Norq;

/// <summary>
/// A figure, which is a unit's animated model. All its clips are baked into one texture: frame after frame, with three pixels per bone.
/// </summary>
[Stored]
public sealed partial class GPUAnimationData : DataAsset, IStoredHooks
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
        /// <summary>Index of the first frame, and the number of frames.</summary>
        public int from, len;
        public ClipEvent[] events;

        public ClipInfo(string name, int from, int len, ClipEvent[] events)
        {
            this.name = name;
            id = Animator.StringToHash(name);
            (this.from, this.len) = (from, len);
            this.events = events;
        }

        public readonly float duration => FrameToSeconds(len);

        public readonly bool Equals(ClipInfo other) => name == other.name && from == other.from && len == other.len;
        public override readonly bool Equals(object? other) => other is ClipInfo clip && Equals(clip);
        public override readonly int GetHashCode() => ((name?.GetHashCode() ?? 0) * 397 ^ from) * 397 ^ len;
    }

    /// <summary>
    /// Material 0 keeps the figure visible behind other objects. Material 1 draws it normally, and material 2 draws its outline.
    /// </summary>
    public Material?[] materials = [];
    /// <summary>The body at index 0, and the turret at index 1.</summary>
    public Mesh?[] meshes = [];
    /// <summary>Index of the bone that each mesh is attached to; negative for none.</summary>
    public int[] meshBoneIndices = [];
    public ClipInfo[] clips = [];
    /// <summary>The figure's bounding sphere: its centre in x, y and z, and its radius in w.</summary>
    public Vector4 bounds;
    public string[] bonePaths = [];
    public Texture2D? animTexture;
    /// <summary>Whether clips change without a transition.</summary>
    public bool disableBlend;

    internal Vector3 center => new(bounds.x, bounds.y, bounds.z);

    public static float FrameToSeconds(int frame) => (float)frame / FRAMES_PER_SECONDS;
    public static int SecondsToFrame(float seconds) => Numbers.ToInt32(seconds * FRAMES_PER_SECONDS);

    /// <summary>Returns the clip's duration in seconds; 0 if there is no such clip.</summary>
    public float GetAnimationTime(string? name)
    {
        foreach (ClipInfo clip in clips)
            if (clip.name == name) return clip.duration;
        return 0;
    }

    /// <summary>Destroys the asset if one of its indices is out of range. References to it then equal null.</summary>
    void IStoredHooks.AfterLoad()
    {
        foreach (ClipInfo clip in clips)
            if (!UnitData.AnimationNames.Values.Contains(clip.name))
                Log.Warning("Units", $"Clip {clip.name} of figure {name} is never played: no unit animation has this name" +
                    $"{Spelling.Nearest(clip.name ?? "", UnitData.AnimationNames.Values)}.");
        if (FindFault() is not { } fault) return;
        Log.Error("Units", $"Figure {name} is invalid and can't be used: {fault}.");
        DestroyNow(this);
    }

    string? FindFault()
    {
        int frames = animTexture != null && bonePaths.Length > 0
            ? animTexture.width * animTexture.height / (3 * bonePaths.Length) : int.MaxValue;
        foreach (ClipInfo clip in clips)
        {
            long end = (long)clip.from + clip.len;
            if (clip.from < 0 || clip.len < 0 || end > frames)
                return $"its clip {clip.name} uses frames {clip.from} to {end - 1}, but its texture has {frames} frames";
        }
        foreach (int bone in meshBoneIndices)
            if (bone >= bonePaths.Length) return $"a mesh is attached to bone index {bone}, but there are only {bonePaths.Length} bones";
        foreach (Mesh? mesh in meshes)
            if (mesh != null && HighestBone(mesh) is var bone && bone >= bonePaths.Length)
                return $"its mesh {mesh.name} uses bone index {bone}, but there are only {bonePaths.Length} bones";
        return null;
    }

    static int HighestBone(Mesh mesh)
    {
        int highest = -1;
        foreach (BoneWeight weight in mesh.boneWeights)
        {
            highest = Math.Max(highest, weight.bone0);
            if (weight.weight1 > 0) highest = Math.Max(highest, weight.bone1);
            if (weight.weight2 > 0) highest = Math.Max(highest, weight.bone2);
            if (weight.weight3 > 0) highest = Math.Max(highest, weight.bone3);
        }
        return highest;
    }
}
