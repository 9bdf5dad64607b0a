using Engine;

namespace Norq;

/// <summary>The baked animation of a unit.</summary>
[Stored]
public sealed partial class GPUAnimationData : DataAsset;
