using Engine;

namespace Norq;

/// <summary>Picks how much the game draws, and how often, by what the device can do.</summary>
public sealed partial class AdaptiveQualitySystem : IGlobalSystem
{
    int _level = -1;

    public static AdaptiveQualitySystem Instance { get; private set; } = null!;

    public void OnInitialize() => Instance = this;

    /// <summary>-1 before the first.</summary>
    public int GetLevel() => _level;

    /// <param name="level">0 is the fastest, 2 the finest.</param>
    public void SetLevel(int level)
    {
        if (level == _level || (uint)level >= RenderPipeline.qualityLevels.Length || RenderPipeline.qualityLevels[level] is not { } asset) return;
        _level = level;
        RenderPipeline.asset = asset;
    }

    /// <summary>At launch, when the content is there.</summary>
    public void Initialize() { }

    /// <summary>Once a frame.</summary>
    public void Advance() { }
}
