namespace Norq;

/// <summary>Picks how much the game draws, and how often, by what the device can do.</summary>
public sealed partial class AdaptiveQualitySystem : IGlobalSystem
{
    public static AdaptiveQualitySystem Instance { get; private set; } = null!;

    public void OnInitialize() => Instance = this;

    /// <summary>Once a frame.</summary>
    public void Advance() { }
}
