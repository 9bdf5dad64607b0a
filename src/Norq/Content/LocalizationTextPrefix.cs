using Engine;

namespace Norq.Localization;

/// <summary>The common prefix of the text keys of objects below this one, as a note for authors. The game doesn't read it.</summary>
[Stored]
public sealed partial class LocalizationTextPrefix : Component
{
    public string prefix = "";
}
