using System;
using Engine;

namespace Norq;

/// <summary>What jobs know of a unit's clips.</summary>
public sealed class UnitAnimatorBlob
{
    /// <summary>Bit 0 tells whether the clip loops; bits 4 to 15 hold its first frame, bits 16 to 27 their number. Without frames there is no such clip.</summary>
    public struct ClipInfo : IEquatable<ClipInfo>
    {
        public const uint MASK_IS_LOOP = 1, MASK_FROM = 0xFFF0, MASK_LEN = 0x0FFF0000;
        public const int MASK_FROM_SHIFT = 4, MASK_LEN_SHIFT = 16;

        public uint mask;

        public bool IsLoop
        {
            readonly get => (mask & MASK_IS_LOOP) != 0;
            set => mask = mask & ~MASK_IS_LOOP | (value ? MASK_IS_LOOP : 0);
        }

        public int From
        {
            readonly get => (int)((mask & MASK_FROM) >> MASK_FROM_SHIFT);
            set => mask = mask & ~MASK_FROM | (uint)value << MASK_FROM_SHIFT & MASK_FROM;
        }

        public int Len
        {
            readonly get => (int)((mask & MASK_LEN) >> MASK_LEN_SHIFT);
            set => mask = mask & ~MASK_LEN | (uint)value << MASK_LEN_SHIFT & MASK_LEN;
        }

        /// <summary>Seconds.</summary>
        public readonly float duration => (float)Len / GPUAnimationData.FRAMES_PER_SECONDS;

        public readonly int GetFrame(float seconds)
        {
            int length = Len;
            if (length == 0) return From;
            int frame = Numbers.ToInt32(seconds * GPUAnimationData.FRAMES_PER_SECONDS);
            return From + (IsLoop ? frame % length : Math.Min(frame, length - 1));
        }

        public readonly bool Equals(ClipInfo other) => mask == other.mask;
        public override readonly bool Equals(object? other) => other is ClipInfo clip && Equals(clip);
        public override readonly int GetHashCode() => (int)mask;
        public static bool operator ==(ClipInfo a, ClipInfo b) => a.mask == b.mask;
        public static bool operator !=(ClipInfo a, ClipInfo b) => a.mask != b.mask;
    }

    /// <summary>One for each <see cref="UnitData.Animation"/>.</summary>
    public readonly ClipInfo[] clips = new ClipInfo[(int)UnitData.Animation.MAX];
    public readonly int[] weights = new int[(int)UnitData.Animation.MAX];
    public readonly float[] speeds = new float[(int)UnitData.Animation.MAX];
    /// <summary>How many variants there are from the first one on without a gap.</summary>
    public int idles, dies, attacks;
    /// <summary>The one blow it always strikes.</summary>
    public UnitData.Animation? attack;
    /// <summary>The bone b in the frame f stands at b + f * <see cref="bones"/>.</summary>
    public Matrix4x4[] matrices = [];
    /// <summary>The bone that each mesh hangs on; negative for none.</summary>
    public int[] roots = [];
    public int bones;
    public bool disableBlend, lookAtTargetDuringAnimation;
    public float attackPitchMin, attackPitchMax;

    public UnitAnimatorBlob() => Array.Fill(speeds, 1);

    public bool HasAnimation(UnitData.Animation animation) => (int)animation < clips.Length && clips[(int)animation].Len != 0;
    public bool HasMesh(int mesh) => TryGetMeshRootBone(mesh, out _);

    public bool TryGetMeshRootBone(int mesh, out int root)
    {
        root = (uint)mesh < (uint)roots.Length && roots[mesh] >= 0 ? roots[mesh] : -1;
        return root >= 0;
    }
}
