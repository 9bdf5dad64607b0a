using Engine;

namespace Norq.Arcade;

/// <summary>
/// Each rule has the name of a scripted action, and defines which parameters the action receives as objects, so that it can change their
/// values. Of the others, it only receives the values. If several rules have the same name, the first one applies.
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
