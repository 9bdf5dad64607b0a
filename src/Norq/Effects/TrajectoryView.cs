using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>The picture of a shot that flies: unseen until it is fired, and as new when the pool has it back.</summary>
[Stored]
public abstract partial class TrajectoryView : Behaviour, IRecyclable
{
    readonly UnitEffectTrajectoryHelper _helper = new();
    bool _arrived;

    private protected void Bind(List<SceneObject> hiddenWhenHit)
    {
        _helper.BindRoot(transform).BindFixedPosTrails(transform).BindTrails(transform)
            .BindHideImmediatelyWhenHited(hiddenWhenHit);
        if (GetComponent<UnitEffect>() is { } effect) _helper.BindOriginal(effect);
    }

    public void Fire() => _helper.Fire();

    /// <summary>Only the first part that arrives counts.</summary>
    public void Arrived()
    {
        if (_arrived) return;
        _arrived = true;
        _helper.Hited();
    }

    public void ResetInfo()
    {
        _arrived = false;
        _helper.Reset();
    }

    protected override void OnDisable() => ResetInfo();
    void IRecyclable.OnRecycle() => ResetInfo();
}

/// <summary>On the template of a shot that flies in a curve.</summary>
[Stored]
public sealed partial class UnitEffectProjectile : TrajectoryView
{
    public UnitEffectAtkProjectileInfo info = new();

    protected override void OnCreate() => Bind(info.hideImmediatelyWhenHited);
}

/// <summary>On the template of a shot that follows its target.</summary>
[Stored]
public sealed partial class UnitEffectTracker : TrajectoryView
{
    public UnitEffectAtkTrackerInfo info = new();

    protected override void OnCreate() => Bind(info.hideImmediatelyWhenHited);
}
