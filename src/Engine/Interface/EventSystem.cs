using System.Collections.Generic;

namespace Engine.EventSystems;

/// <summary>
/// Passes pointer input to the interface, through the <see cref="PointerInput"/> on its object, and keeps track of the selection.
/// </summary>
[Stored]
public sealed partial class EventSystem : Behaviour
{
    static readonly List<EventSystem> s_all = [];

    /// <summary>
    /// Distance in pixels that a pressed pointer must move before a drag begins. Ignored if <see cref="PointerEventData.useDragThreshold"/>
    /// is false.
    /// </summary>
    [Stored] int _pixelDragThreshold = 5;

    static EventSystem? s_current;

    /// <summary>The event system in use: the first one enabled, unless another one is set.</summary>
    public static EventSystem? current
    {
        get => s_current == null ? null : s_current;
        set => s_current = value;
    }

    public int pixelDragThreshold { get => _pixelDragThreshold; set => _pixelDragThreshold = value; }

    /// <summary>True while objects are notified of a new selection. Meanwhile, <see cref="SetSelectedObject"/> has no effect.</summary>
    public bool alreadySelecting { get; private set; }

    public SceneObject? selectedObject { get; private set; }

    /// <summary>The object that was notified of being selected; null if the selected object was inactive then.</summary>
    SceneObject? _notifiedObject;

    /// <summary>The <see cref="PointerInput"/> on the same object; the last one if there are several. Added if there is none.</summary>
    public PointerInput input
    {
        get
        {
            PointerInput? found = null;
            foreach (Component component in sceneObject.Components)
                if (component is PointerInput input) found = input;
            return found ?? sceneObject.AddComponent<PointerInput>();
        }
    }

    /// <param name="pointerId">A finger's id or <see cref="Pointer.MOUSE"/>.</param>
    public bool IsPointerOverSceneObject(int pointerId = Pointer.MOUSE)
    {
        CheckAlive();
        return input.GetLast(pointerId)?.hit.sceneObject != null;
    }

    public void SetSelectedObject(SceneObject? target)
    {
        if (alreadySelecting)
        {
            string wanted = target == null ? "nothing" : $"\"{target.name}\"";
            Log.Warning("Interface", $"Can't select {wanted} while the selection is changing.");
            return;
        }
        if (target == selectedObject) return;
        alreadySelecting = true;
        selectedObject = target;
        Unselect();
        _notifiedObject = selectedObject is { isActive: true } active ? active : null; // inactive objects aren't notified
        PointerEvents.selected.Send(_notifiedObject, null!);
        alreadySelecting = false;
    }

    void Unselect()
    {
        SceneObject? old = _notifiedObject;
        _notifiedObject = null;
        PointerEvents.unselected.Send(old, null!);
    }

    /// <summary>Ends the selection, presses and drags of a component that is about to be disabled.</summary>
    internal static void ReleaseHandler(Component handler)
    {
        if (current is not { } system) return;
        if (handler is IUnselectedHandler)
        {
            if (system.selectedObject == handler.owner) system.selectedObject = null;
            if (system._notifiedObject == handler.owner) system.Unselect();
        }
        system.input.ReleaseHandler(handler);
    }

    /// <summary>Processes input once per frame.</summary>
    internal static void SendPointerEvents()
    {
        if (current is { isActiveAndEnabled: true, input: { isActiveAndEnabled: true } input } system) input.Process(system);
    }

    protected override void OnEnable()
    {
        s_all.Add(this);
        if (s_current == null) s_current = this;
    }

    protected override void OnDisable()
    {
        s_all.Remove(this);
        if (s_current == this) s_current = s_all.Count > 0 ? s_all[0] : null;
    }
}
