using Engine;
using Engine.Events;
using Engine.EventSystems;
using Text;

namespace Norq;

/// <summary>Raises an event when a link in the text on the same object is clicked.</summary>
[Stored]
public sealed partial class OpenHyperlink : Behaviour, IPointerClickHandler
{
    RichText? _richText;

    public EngineEvent<string>? clickEvent { get; set; } = new();

    protected override void OnCreate() => _richText = GetComponent<RichText>();

    public void OnPointerClick(PointerEventData eventData)
    {
        if (_richText?.FindLink(eventData.position, eventData.pressHit.camera) is not (>= 0 and var link)) return;
        string id = _richText.GetLinkId(link);
        if (id != "") clickEvent?.Invoke(id);
    }
}
