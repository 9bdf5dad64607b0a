using Engine;

namespace Norq.Arcade;

/// <summary>
/// Defines for each scripted action which parameters it can change. The action receives these parameters as objects, and all other
/// parameters as plain values.
/// </summary>
[Stored]
public sealed partial class ArcadeLuaDataRules
{
    [Stored]
    public partial struct DataRule
    {
        public string name;
        public bool[] overridables;

        public readonly bool IsOverridable(int index) => index < (overridables?.Length ?? 0) && overridables![index];
    }

    [Stored] DataRule[] _rules = [];

    public bool TryGetRule(string name, out DataRule rule)
    {
        foreach (DataRule known in _rules)
        {
            if (known.name != name) continue;
            rule = known;
            return true;
        }
        rule = default;
        return false;
    }
}
