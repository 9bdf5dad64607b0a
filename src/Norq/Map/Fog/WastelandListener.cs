using Engine;
using Engine.Events;

namespace Norq;

/// <summary>
/// Raises events when the burnt land below its object heals, and when it burns again, see <see cref="WastelandRenderer"/>.
/// </summary>
[Stored]
public sealed partial class WastelandListener : Engine.Behaviour
{
    public EngineEvent onEnter = new(), onExit = new();
    /// <summary>The burnt land to observe. If it isn't set, the nearest renderer on this object or its parents is used.</summary>
    public WastelandRenderer? wasteland;

    /// <summary>Whether the burnt land below the object has healed.</summary>
    public bool HasEnter { get; private set; }
    /// <summary>Whether the land's state, burnt or healed, has been determined since this component was enabled.</summary>
    public bool HasInit { get; private set; }

    public void OnEnter() => onEnter.Invoke();
    public void OnExit() => onExit.Invoke();

    /// <summary>Raises an event if the land has healed or burnt since the last call, and always at the first call.</summary>
    internal void UpdateState(bool isHealed)
    {
        bool isNew = !HasInit || isHealed != HasEnter;
        HasEnter = isHealed;
        HasInit = true;
        if (!isNew) return;
        if (isHealed) OnEnter();
        else OnExit();
    }

    protected override void OnEnable()
    {
        HasEnter = false;
        HasInit = false;
        if (wasteland == null) wasteland = GetComponentInParent<WastelandRenderer>(includeInactive: true);
        if (wasteland != null) wasteland!.CreateListener(this);
    }

    protected override void OnDisable()
    {
        if (wasteland != null) wasteland!.RemoveListener(this);
    }
}
