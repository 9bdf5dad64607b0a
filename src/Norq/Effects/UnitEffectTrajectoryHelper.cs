/*
 * Switches and restores the parts of a shot's scene object so that it can be used for one shot
 * after another. The Bind methods collect the parts and return the helper for chaining; Fire,
 * Hited and Reset then act on what was collected. A part of the state that was never bound is
 * simply passed over.
 */
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Shows the parts of a flying shot, hides those that end with the hit, and resets all of them for the next shot.</summary>
public sealed class UnitEffectTrajectoryHelper
{
    /// <summary>
    /// Holds a pose relative to the parent, so it can be restored wherever the root is by then.
    /// </summary>
    readonly record struct TransformCache(Vector3 position, Quaternion rotation, Vector3 scale);

    TrailRenderer[] _trails = [];
    FixedPosTrailRenderer[] _fixedPosTrails = [];
    Dictionary<Transform, TransformCache>? _original;
    List<SceneObject> _hiddenWhenHit = [];
    Transform? _root;

    public UnitEffectTrajectoryHelper BindRoot(Transform root)
    {
        _root = root;
        return this;
    }

    public UnitEffectTrajectoryHelper BindTrails(Transform root)
    {
        // Inactive objects are included because Reset leaves the parts switched off between shots.
        _trails = root.GetComponentsInChildren<TrailRenderer>(includeInactive: true);
        return this;
    }

    public UnitEffectTrajectoryHelper BindFixedPosTrails(Transform root)
    {
        _fixedPosTrails = root.GetComponentsInChildren<FixedPosTrailRenderer>(includeInactive: true);
        return this;
    }

    public UnitEffectTrajectoryHelper BindHideImmediatelyWhenHited(List<SceneObject> value)
    {
        // Makes a new list, so later changes to the given one have no effect here.
        _hiddenWhenHit = value.FindAll(static part => part != null);
        return this;
    }

    /// <summary>Stores the original transforms of the parts that the shot moves. Throws if the template lists a part twice.</summary>
    public UnitEffectTrajectoryHelper BindOriginal(UnitEffect value)
    {
        // Must run before the shot moves its parts, since the poses of this moment are the ones
        // that Reset restores.
        _original = [];
        foreach (UnitEffectNodeInfo info in value.info.nodes)
        {
            if (info.node == null) continue;
            Transform part = info.node.transform;
            _original.Add(part, new TransformCache(part.localPosition, part.localRotation, part.localScale));
        }
        return this;
    }

    public void Fire() => SwitchParts(true);

    public void Hited()
    {
        foreach (SceneObject part in _hiddenWhenHit)
            if (part != null) part.SetActive(false);
    }

    public void Reset()
    {
        SwitchParts(false);
        if (_original != null)
            foreach ((Transform part, TransformCache pose) in _original)
                if (part != null)
                {
                    part.localPosition = pose.position;
                    part.localRotation = pose.rotation;
                    part.localScale = pose.scale;
                }
        // Cleared after the parts have moved back, as the jump could otherwise remain visible as a
        // streak.
        foreach (TrailRenderer trail in _trails)
            if (trail != null) trail.Clear();
        foreach (FixedPosTrailRenderer trail in _fixedPosTrails)
            if (trail != null) trail.Clear();
        // Fire reaches only the root's direct children, so deeper parts that Hited switched off
        // would stay hidden in the next shot.
        foreach (SceneObject part in _hiddenWhenHit)
            if (part != null) part.SetActive(true);
    }

    void SwitchParts(bool isOn)
    {
        if (_root == null) return;
        // The root's own active state isn't touched.
        foreach (Transform part in _root) part.sceneObject.SetActive(isOn);
    }
}
