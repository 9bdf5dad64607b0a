using Engine.Events;
using Engine.EventSystems;

namespace Engine.UI;

[Stored]
public sealed partial class ButtonClickedEvent : EngineEvent;

/// <summary>Invokes an event when it is clicked.</summary>
[Stored]
public partial class Button : Selectable, IPointerClickHandler
{
    [Stored] ButtonClickedEvent? _onClick = new();

    /// <summary>Null means that a click does nothing.</summary>
    public ButtonClickedEvent? onClick { get => _onClick; set => _onClick = value; }

    public virtual void OnPointerClick(PointerEventData eventData)
    {
        if (IsInteractable()) _onClick?.Invoke();
    }
}
