using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>The picture of a shot that flies: unseen until it is fired, and as new when the pool has it back.</summary>
[Stored]
public abstract partial class TrajectoryView : Behaviour, IRecyclable
{
    readonly UnitEffectTrajectoryHelper _helper = new();
    bool _arrived;

    private protected void Bind(List<SceneObject> hideImmediatelyWhenHited)
    {
        _helper.BindRoot(transform).BindFixedPosTrails(transform).BindTrails(transform).BindHideImmediatelyWhenHited(hideImmediatelyWhenHited);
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
