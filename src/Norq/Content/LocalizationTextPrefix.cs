using Engine;

namespace Norq.Localization;

/// <summary>A note of the authors about the keys of the texts below.</summary>
[Stored]
public sealed partial class LocalizationTextPrefix : Component
{
    public string prefix = "";
}
