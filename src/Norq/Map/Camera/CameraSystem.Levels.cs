using System;
using Engine;

namespace Norq;

public sealed partial class CameraSystem
{
    /// <summary>
    /// The camera has to sink below this fraction of a height limit before a finer level returns,
    /// so that the level doesn't change back and forth near the limit.
    /// </summary>
    const float HYSTERESIS = 0.985f;
    /// <summary>Maximum number of height limits for <see cref="Lod"/>. They separate the levels from ULTRA to STAR_MAP.</summary>
    const int MAX_BANDS = 4;

    public DetailsLevel Lod { get; private set; }
    /// <summary>
    /// The level that is fading out: normally adjacent to <see cref="Lod"/>, even if the camera skipped levels. Equals <see cref="Lod"/>
    /// after the fade. Isn't updated while <see cref="LockLod"/> is true.
    /// </summary>
    public DetailsLevel LastLod { get; private set; }
    /// <summary>
    /// Progress of the fade from <see cref="LastLod"/> to <see cref="Lod"/>: rises from 0 to 1 within a third of a second.
    /// </summary>
    public float CrossFade { get; private set; }
    /// <summary>
    /// How far the camera has risen through the height range of its level, from 0 to 1; 0 if the range has no upper limit.
    /// </summary>
    public float CrossRatio { get; private set; }

    /// <summary>
    /// Like <see cref="Lod"/>, but with four further levels, which begin at 4, 16, 64 and 256 times the last height limit.
    /// </summary>
    public int UnlimiteLod { get; private set; }
    public int UnlimiteLastLod { get; private set; }
    public float UnlimiteCrossFade { get; private set; }

    void UpdateLevels(float distance)
    {
        if (LockLod)
        {
            Lod = DetailsLevel.ULTRA;
            CrossRatio = 0;
            UnlimiteLod = 0;
            return;
        }
        int before = (int)Lod, unlimitedBefore = UnlimiteLod;
        Lod = DetailsLevel.ULTRA;
        CrossRatio = 0;
        UnlimiteLod = 0;
        if (Framework.AdaptiveQuality?.Data?.lods is { Length: > 0 } lods) FindLevel(lods, distance, before, unlimitedBefore);

        (int last, float fade) = Fade((int)Lod, before, (int)LastLod, CrossFade);
        LastLod = (DetailsLevel)last;
        CrossFade = fade;
        (UnlimiteLastLod, UnlimiteCrossFade) = Fade(UnlimiteLod, unlimitedBefore, UnlimiteLastLod, UnlimiteCrossFade);
    }

    void FindLevel(AdaptiveQuality.DetailsLevelSettings[] lods, float distance, int before, int unlimitedBefore)
    {
        int last = Math.Min(lods.Length, MAX_BANDS) - 1, level = last + 1;
        while (level > 0 && !(distance > (before >= level ? HYSTERESIS : 1) * lods[level - 1].maxCameraDistance)) level--;
        Lod = (DetailsLevel)level;
        UnlimiteLod = level;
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

    /// <summary>Advances the fade to a new level of detail. Further changes of the level don't restart a running fade.</summary>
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
