using System;
using System.Linq;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A unit's clips and bones, for jobs.</summary>
public sealed class UnitAnimatorBlob : IEmptyWhenFreed
{
    /// <summary>A clip's frames and whether it loops, packed into bits. If <see cref="Len"/> is 0, the unit has no such clip.</summary>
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

        /// <summary>In seconds.</summary>
        public readonly float duration => GPUAnimationData.FrameToSeconds(Len);

        public readonly int GetFrame(float seconds)
        {
            int length = Len;
            if (length == 0) return From;
            int frame = GPUAnimationData.SecondsToFrame(seconds);
            return From + (IsLoop ? frame % length : Math.Min(frame, length - 1));
        }

        public readonly bool Equals(ClipInfo other) => mask == other.mask;
        public override readonly bool Equals(object? other) => other is ClipInfo clip && Equals(clip);
        public override readonly int GetHashCode() => (int)mask;
        public static bool operator ==(ClipInfo a, ClipInfo b) => a.mask == b.mask;
        public static bool operator !=(ClipInfo a, ClipInfo b) => a.mask != b.mask;
    }

    /// <summary>One clip for each <see cref="UnitData.Animation"/>.</summary>
    public readonly ClipInfo[] clips = new ClipInfo[(int)UnitData.Animation.MAX];
    public readonly int[] weights = new int[(int)UnitData.Animation.MAX];
    public readonly float[] speeds = new float[(int)UnitData.Animation.MAX];
    /// <summary>Number of idle, death and attack variants, counted up to the first missing one.</summary>
    public int idles, dies, attacks;
    /// <summary>The attack animation from the unit data; null for the default one.</summary>
    public UnitData.Animation? attack;
    /// <summary>The animation that the unit attacks with.</summary>
    public UnitData.Animation attackAnimation => attack ?? UnitData.Animation.ATTACK;
    /// <summary>The matrix of bone b in frame f is at b + f * <see cref="bones"/>.</summary>
    public Matrix4x4[] matrices = [];
    /// <summary>Index of the bone that each mesh is attached to; negative for none.</summary>
    public int[] roots = [];
    public int bones;
    public bool disableBlend, lookAtTargetDuringAnimation;
    public float attackPitchMin, attackPitchMax;

    public UnitAnimatorBlob() => Array.Fill(speeds, 1);

    /// <summary>Creates the blob from unit data. It has no clips if the unit data is null or has no animated figure.</summary>
    public static UnitAnimatorBlob Create(UnitData? data)
    {
        var blob = new UnitAnimatorBlob();
        if (data == null || data.animation == null) return blob;
        GPUAnimationData figure = data.animation;
        blob.disableBlend = figure.disableBlend;
        blob.lookAtTargetDuringAnimation = data.lookAtTargetDuringAnimation;
        blob.attackPitchMin = data.attackPitchMin;
        blob.attackPitchMax = data.attackPitchMax;
        for (int i = 0; i < blob.clips.Length; i++) blob.clips[i] = FindClip((UnitData.Animation)i, figure.clips);
        blob.CopySettings(data.animator);
        blob.bones = figure.bonePaths.Length;
        blob.roots = [.. figure.meshBoneIndices];
        if (figure.animTexture != null) blob.matrices = ReadMatrices(figure.animTexture);
        blob.idles = blob.CountVariants(UnitAnimationData.Idles);
        blob.dies = blob.CountVariants(UnitAnimationData.Dies);
        blob.attacks = blob.CountVariants(UnitAnimationData.Attacks);
        return blob;
    }

    public bool HasAnimation(UnitData.Animation animation) => ClipOf(animation).Len != 0;
    public bool HasMesh(int mesh) => TryGetMeshRootBone(mesh, out _);

    public bool TryGetMeshRootBone(int mesh, out int root)
    {
        root = (uint)mesh < (uint)roots.Length && roots[mesh] >= 0 ? roots[mesh] : -1;
        return root >= 0;
    }

    /// <summary>Returns a clip without frames for an invalid animation.</summary>
    public ClipInfo ClipOf(UnitData.Animation animation) => (int)animation < clips.Length ? clips[(int)animation] : default;
    public float SpeedOf(UnitData.Animation animation) => (int)animation < speeds.Length ? speeds[(int)animation] : 1;

    /// <summary>
    /// Returns a bone's matrix in a frame. Frames beyond the end count as the last one. Without matrices, returns the identity.
    /// </summary>
    /// <param name="bone">Negative values mean the first bone.</param>
    public Matrix4x4 GetMatrix(int bone, int frame)
    {
        if (matrices.Length == 0) return Matrix4x4.identity;
        int index = Math.Max(bone, 0) + frame * bones;
        return matrices[index < matrices.Length ? index : matrices.Length - bones + Math.Max(bone, 0)];
    }

    /// <summary>Whether the animation is a skill that begins with a precast animation.</summary>
    public bool HasPreCast(UnitData.Animation animation) =>
        UnitAnimationData.IsSkill(animation) && HasAnimation(animation + (UnitData.Animation.SKILL_PRECAST - UnitData.Animation.SKILL));

    public UnitData.Animation GetAttackIndex(int index) =>
        (uint)index < (uint)attacks ? UnitAnimationData.Attacks[index] : UnitData.Animation.ATTACK;

    public UnitData.Animation GetRandomIdleIndex(ref RandomState random) => Choose(UnitAnimationData.Idles, idles, ref random);
    public UnitData.Animation GetRandomDieIndex(ref RandomState random) => Choose(UnitAnimationData.Dies, dies, ref random);
    public UnitData.Animation GetRandomAttackIndex(ref RandomState random) => Choose(UnitAnimationData.Attacks, attacks, ref random);

    /// <summary>Chooses a random variant by weight. Without any weights, all variants are equally likely.</summary>
    UnitData.Animation Choose(UnitData.Animation[] variants, int count, ref RandomState random)
    {
        int sum = 0;
        for (int i = 0; i < count; i++) sum += weights[(int)variants[i]];
        if (sum <= 0) return variants[random.NextInt(0, count)];
        int remaining = random.NextInt(0, sum);
        for (int i = 0; i < count; i++)
        {
            remaining -= weights[(int)variants[i]];
            if (remaining < 0) return variants[i];
        }
        return variants[0];
    }

    /// <summary>Finds an animation's clip by its name. If several clips have the same name, the first one wins.</summary>
    static ClipInfo FindClip(UnitData.Animation animation, GPUAnimationData.ClipInfo[] clips)
    {
        var packed = new ClipInfo { IsLoop = UnitData.LoopAnimations.Contains(animation) };
        string name = UnitData.AnimationNames[animation];
        int index = Array.FindIndex(clips, clip => clip.name == name);
        if (index >= 0)
        {
            packed.From = clips[index].from;
            packed.Len = clips[index].len;
        }
        return packed;
    }

    /// <summary>Copies the weights and speeds of animations. If an animation has several weights or speeds, the first one wins.</summary>
    void CopySettings(in UnitAnimationData authored)
    {
        foreach (UnitAnimationData.Weight weight in Enumerable.Reverse(authored.weights ?? []))
            if (weight.animation < UnitData.Animation.MAX) weights[(int)weight.animation] = weight.value;
        foreach (UnitAnimationData.Speed speed in Enumerable.Reverse(authored.speeds ?? []))
            if (speed.animation < UnitData.Animation.MAX) speeds[(int)speed.animation] = speed.value;
        if (UnitAnimationData.IsAttack(authored.attack) || UnitAnimationData.IsSkill(authored.attack)) attack = authored.attack;
    }

    /// <summary>Counts the variants before the first missing one.</summary>
    int CountVariants(UnitData.Animation[] variants)
    {
        int missing = Array.FindIndex(variants, variant => !HasAnimation(variant));
        return missing < 0 ? variants.Length : missing;
    }

    static unsafe Matrix4x4[] ReadMatrices(Texture2D texture)
    {
        ReadOnlySpan<Half> halves = texture.GetPixels<Half>();
        var matrices = new Matrix4x4[halves.Length / 12];
        fixed (Half* source = halves)
        fixed (Matrix4x4* target = matrices)
            new ConvertMatrices { source = source, target = target }.ScheduleParallel(matrices.Length, 512).Complete();
        return matrices;
    }

    /// <summary>Converts groups of three pixels to matrices. The pixels are a matrix's first three rows.</summary>
    unsafe struct ConvertMatrices : IParallelJob
    {
        public Half* source;
        public Matrix4x4* target;

        public readonly void Execute(int index)
        {
            Half* h = source + index * 12;
            target[index] = new Matrix4x4(Column(h, 0, 0), Column(h, 1, 0), Column(h, 2, 0), Column(h, 3, 1));
        }

        static Vector4 Column(Half* h, int column, float last) => new((float)h[column], (float)h[column + 4], (float)h[column + 8], last);
    }
}
