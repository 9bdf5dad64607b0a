using System.Collections.Generic;

namespace Engine.UI;

/// <summary>A group of toggles, of which at most one is on.</summary>
[Stored]
public sealed partial class ToggleGroup : Behaviour
{
    /// <summary>Whether the toggle that is on can be switched off.</summary>
    public bool allowsNone;

    readonly List<Toggle> _members = [];

    /// <summary>Counts how often any toggle of the group was chosen, including disabled ones.</summary>
    internal int choiceCount;

    internal void Join(Toggle toggle)
    {
        if (!_members.Contains(toggle)) _members.Add(toggle);
        if (!toggle.isOn) return;
        // Several toggles may be on, because disabled ones aren't members. Only the one that was chosen last stays on.
        Toggle chosen = toggle;
        foreach (Toggle other in _members)
            if (other.isOn && other.lastChoice > chosen.lastChoice) chosen = other;
        SwitchOthersOff(chosen, notifies: true);
    }

    internal void Leave(Toggle toggle) => _members.Remove(toggle);

    internal void SwitchOthersOff(Toggle chosen, bool notifies)
    {
        for (int i = 0; i < _members.Count; i++)
            if (_members[i] != chosen && _members[i].isOn)
                if (notifies) _members[i].isOn = false;
                else _members[i].SetIsOnWithoutNotify(false);
    }

    /// <summary>Whether no other toggle is on.</summary>
    internal bool IsLast(Toggle toggle)
    {
        foreach (Toggle other in _members)
            if (other != toggle && other.isOn) return false;
        return true;
    }
}
