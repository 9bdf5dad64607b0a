using Engine;

namespace Norq;

/// <summary>A localised text, with its key and its sound.</summary>
[Stored]
public sealed partial class LocalizationParam
{
    public string? key = "", value = "", sound = "";

    public override string ToString() => value ?? "";
}
