using Engine;
using Engine.Events;

namespace Norq;

/// <summary>Hears when the land below it heals, and when it is burnt again.</summary>
[Stored]
public sealed partial class WastelandListener : Engine.Behaviour
{
    public EngineEvent onEnter = new(), onExit = new();
    /// <summary>The nearest one above it unless it is set.</summary>
    public WastelandRenderer? wasteland;

    /// <summary>It stands on healed land.</summary>
    public bool HasEnter { get; private set; }
    /// <summary>It was told once where it stands.</summary>
    public bool HasInit { get; private set; }

    public void OnEnter() => onEnter.Invoke();
    public void OnExit() => onExit.Invoke();

    /// <summary>The first time is always an event.</summary>
    internal void Hear(bool isHealed)
    {
        bool isNew = !HasInit || isHealed != HasEnter;
        (HasEnter, HasInit) = (isHealed, true);
        if (!isNew) return;
        if (isHealed) OnEnter();
        else OnExit();
    }

    protected override void OnEnable()
    {
        (HasEnter, HasInit) = (false, false);
        if (wasteland == null) wasteland = GetComponentInParent<WastelandRenderer>(includeInactive: true);
        if (wasteland != null) wasteland!.CreateListener(this);
    }

    protected override void OnDisable()
    {
        if (wasteland != null) wasteland!.RemoveListener(this);
    }
}
