using Engine;

namespace Norq;

/// <summary>Heals burnt land in a circle around its object.</summary>
[Stored]
public sealed partial class WastelandRevealer : Engine.Behaviour
{
    public float radius;
    /// <summary>The nearest one above it unless it is set.</summary>
    public WastelandRenderer? wasteland;

    protected override void OnEnable()
    {
        if (wasteland == null) wasteland = GetComponentInParent<WastelandRenderer>(includeInactive: true);
        if (wasteland != null) wasteland!.CreateRevealer(this);
    }

    protected override void OnDisable()
    {
        if (wasteland != null) wasteland!.RemoveRevealer(this);
    }
}
