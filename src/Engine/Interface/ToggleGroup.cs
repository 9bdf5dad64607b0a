using System.Collections.Generic;

namespace Engine.UI;

/// <summary>Makes toggles work like radio buttons: switching one on switches the others off. Disabled toggles don't take part.</summary>
[Stored]
public sealed partial class ToggleGroup : Behaviour
{
    /// <summary>Whether the toggle that is on can be switched off without choosing another one.</summary>
    public bool allowsNone;

    readonly List<Toggle> _members = [];

    /// <summary>Number of times that a toggle of the group was chosen (set to on), including disabled toggles.</summary>
    internal int choiceCount;

    internal void Join(Toggle toggle)
    {
        if (!_members.Contains(toggle)) _members.Add(toggle);
        if (!toggle.isOn) return;
        // Disabled toggles aren't members, so several of them can be on. Once they are enabled, only one stays on, normally the one
        // that was chosen last.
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

    /// <summary>Whether no other member is on.</summary>
    internal bool IsLast(Toggle toggle)
    {
        foreach (Toggle other in _members)
            if (other != toggle && other.isOn) return false;
        return true;
    }
}
