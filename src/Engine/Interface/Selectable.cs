namespace Engine.UI;

/// <summary>The base of widgets that a pointer can act on.</summary>
[Stored]
public partial class Selectable : InterfaceBehaviour
{
    [Stored] bool _interactable = true;

    public bool interactable
    {
        get => _interactable;
        set
        {
            _interactable = value;
            ShowState();
        }
    }

    internal void ShowState() { }
}
