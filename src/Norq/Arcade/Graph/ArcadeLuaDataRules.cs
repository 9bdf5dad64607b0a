using Engine;

namespace Norq.Arcade;

/// <summary>
/// Which parameters of a scripted action the script gets as objects that it may change. Of several rules with one name the first holds.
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
