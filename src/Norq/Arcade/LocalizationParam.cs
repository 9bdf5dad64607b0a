using Engine;

namespace Norq;

/// <summary>A text by its key, with what it says and how that sounds.</summary>
[Stored]
public sealed partial class LocalizationParam
{
    public string? key = "", value = "", sound = "";

    public override string ToString() => value ?? "";
}
