using System;
using Engine;

namespace Norq;

public sealed partial class CameraSystem
{
    /// <summary>A finer level comes this much later than a coarser one goes, so that a camera on the border doesn't flutter.</summary>
    const float HYSTERESIS = 0.985f;
    /// <summary>The bands that have a level of their own; beyond lie others for whoever wants to know.</summary>
    const int MAX_BANDS = 4;

    public DetailsLevel Lod { get; private set; }
    /// <summary>The neighbour from which the fade comes, also after a jump.</summary>
    public DetailsLevel LastLod { get; private set; }
    /// <summary>From 0 to 1 within a third of a second.</summary>
    public float CrossFade { get; private set; }
    /// <summary>How far through its level's heights the camera is.</summary>
    public float CrossRatio { get; private set; }

    /// <summary>The same without an end: each level beyond the last is four times as high.</summary>
    public int UnlimiteLod { get; private set; }
    public int UnlimiteLastLod { get; private set; }
    public float UnlimiteCrossFade { get; private set; }

    void UpdateLevels(float distance)
    {
        if (LockLod)
        {
            (Lod, CrossRatio, UnlimiteLod) = (DetailsLevel.ULTRA, 0, 0);
            return;
        }
        int before = (int)Lod, unlimitedBefore = UnlimiteLod;
        (Lod, CrossRatio, UnlimiteLod) = (DetailsLevel.ULTRA, 0, 0);
        if (Framework.AdaptiveQuality?.Data?.lods is { Length: > 0 } lods) FindLevel(lods, distance, before, unlimitedBefore);

        (int last, float fade) = Fade((int)Lod, before, (int)LastLod, CrossFade);
        (LastLod, CrossFade) = ((DetailsLevel)last, fade);
        (UnlimiteLastLod, UnlimiteCrossFade) = Fade(UnlimiteLod, unlimitedBefore, UnlimiteLastLod, UnlimiteCrossFade);
    }

    void FindLevel(AdaptiveQuality.DetailsLevelSettings[] lods, float distance, int before, int unlimitedBefore)
    {
        int last = Math.Min(lods.Length, MAX_BANDS) - 1, level = last + 1;
        while (level > 0 && !(distance > (before >= level ? HYSTERESIS : 1) * lods[level - 1].maxCameraDistance)) level--;
        (Lod, UnlimiteLod) = ((DetailsLevel)level, level);
        if (level < lods.Length)
        {
            float low = level == 0 ? 0 : lods[level - 1].maxCameraDistance, high = lods[level].maxCameraDistance;
            float left = Maths.Min((high - distance) / Maths.Max(high - low, 1), 1);
            CrossRatio = left < 0 ? 1 : 1 - left;
        }
        if (level <= last) return;
        int beyond = Numbers.ToInt32(lods[^1].maxCameraDistance);
        float factor = unlimitedBefore > level ? HYSTERESIS : 1;
        for (int k = 4; k >= 0; k--)
        {
            if (!(distance > factor * (beyond << 2 * k))) continue;
            UnlimiteLod = level + k;
            break;
        }
    }

    /// <summary>A change in the middle of a fade goes on with it.</summary>
    (int last, float fade) Fade(int level, int before, int last, float fade)
    {
        if (level != before)
        {
            last = level > before ? level - 1 : level + 1;
            if (fade >= 1) fade = 0;
        }
        if (last == level) return (last, 1);
        if (fade >= 1) last = level;
        return (last, Maths.Clamp01(fade + DeltaTime / FADE));
    }
}
