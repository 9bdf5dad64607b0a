using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// Shows a flying shot: activates its parts when the shot is fired, and resets them when the scene object returns to the pool.
/// </summary>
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

    /// <summary>Hides the parts that disappear when the shot hits. Further calls have no effect until <see cref="ResetInfo"/>.</summary>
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

/// <summary>Shows a shot that flies along a curve. Belongs on the shot's template.</summary>
[Stored]
public sealed partial class UnitEffectProjectile : TrajectoryView
{
    public UnitEffectAtkProjectileInfo info = new();

    protected override void OnCreate() => Bind(info.hideImmediatelyWhenHited);
}

/// <summary>Shows a shot that follows its target. Belongs on the shot's template.</summary>
[Stored]
public sealed partial class UnitEffectTracker : TrajectoryView
{
    public UnitEffectAtkTrackerInfo info = new();

    protected override void OnCreate() => Bind(info.hideImmediatelyWhenHited);
}
