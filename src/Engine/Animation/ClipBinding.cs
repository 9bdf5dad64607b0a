using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Binds a clip to an object: finds the component and field that each curve writes.</summary>
sealed class ClipBinding
{
    public const string EULER_ANGLES = "localEulerAngles", ROTATION = "localRotation";
    const string MATERIAL = "material.";

    public readonly AnimationClip clip;
    /// <summary>The values of all curves, as last evaluated or blended. Each target knows the offset of its first value.</summary>
    public readonly float[] values;
    /// <summary>
    /// Priority for switching objects and components on and off. If it is null, the clip always switches them, and never keeps other clips
    /// from it. Timelines set it to the director's priority and the clip's index, or to null while the clip isn't playing.
    /// </summary>
    public ((int, long), int)? priority = ((0, 0), 0);
    /// <summary>The animator layer that plays the clip; null if the clip isn't played by an animator.</summary>
    public AnimatorLayerPlayer? layer { get; init; }

    /// <summary>For each object or component that clips switch on and off: which binding last did so, and in which frame.</summary>
    static readonly ConditionalWeakTable<Object, Switcher> s_switchers = [];

    readonly SceneObject _root;
    readonly ClipPieces _pieces;
    ClipTarget[] _targets = [];
    /// <summary>The targets that are positions, rotations or scales, combined for each transform.</summary>
    ClipPose[] _poses = [];
    /// <summary>Index of the first target that isn't a position, rotation or scale.</summary>
    int _firstOther;
    uint _hierarchyStamp;
    int _piece;
    bool _isBound, _hasEulerAngles;

    public ClipBinding(AnimationClip clip, SceneObject root)
    {
        (this.clip, _root, _pieces) = (clip, root, clip.pieces);
        values = new float[_pieces.width];
    }

    public ReadOnlySpan<ClipTarget> targets => _targets;

    /// <summary>
    /// Finds the clip's targets. Does nothing and returns false if no objects or components were added or removed since the last call.
    /// </summary>
    public bool Refresh()
    {
        if (_isBound && _hierarchyStamp == _root.rawTransform.hierarchyStamp && !HasDestroyedTarget()) return false;
        _hierarchyStamp = _root.rawTransform.hierarchyStamp;
        _isBound = true;
        Bind();
        return true;
    }

    public void Evaluate(float time)
    {
        _pieces.Evaluate(time, values, ref _piece);
        if (!_hasEulerAngles) return;
        foreach (ref readonly ClipTarget target in _targets.AsSpan())
            if (target.isEuler) target.SetRotation(values, Quaternion.Euler(ClipTarget.Vector(values, target.offset)));
    }

    public void Write()
    {
        foreach (ref readonly ClipPose pose in _poses.AsSpan()) pose.Write(values);
        Write(_firstOther, default);
    }

    /// <summary>Undoes the clip's changes: copies the animated values from another object, on which the clip hasn't played.</summary>
    public void ResetTo(ClipBinding other)
    {
        if (!_isBound) return;
        Refresh();
        other.Refresh();
        foreach (ref readonly ClipTarget target in other._targets.AsSpan()) target.Read(values);
        Write();
        foreach (ref readonly ClipTarget target in _targets.AsSpan())
            // Removes the renderer's value, so that the material's value applies again.
            if (target.isMaterialProperty) ((Renderer)target.component).ClearProperty(target.property);
    }

    /// <param name="isTaken">For each target, whether to skip it because another clip writes it.</param>
    public void Write(ReadOnlySpan<bool> isTaken) => Write(0, isTaken);

    void Write(int first, ReadOnlySpan<bool> isTaken)
    {
        ClipTarget[] targets = _targets;
        bool hasChanged = false;
        for (int i = first; i < targets.Length; i++)
        {
            ref readonly ClipTarget target = ref targets[i];
            if ((isTaken.Length == 0 || !isTaken[i]) && (!target.isSwitch || MaySwitch(target))) hasChanged |= target.Write(values);
            if (!hasChanged || i + 1 < targets.Length && ReferenceEquals(targets[i + 1].component, target.component)) continue;
            (target.component as IAnimated)?.OnAnimated();
            hasChanged = false;
        }
    }

    /// <summary>
    /// Whether the clip may switch an object or component on or off. False if a higher layer or a clip with a higher priority does so,
    /// because the target could otherwise be switched off and on again in every frame, and restart each time.
    /// </summary>
    bool MaySwitch(in ClipTarget target)
    {
        if (layer?.IsAnimatedByHigherLayer(target) == true) return false;
        Switcher last = s_switchers.GetOrCreateValue(target.kind == ClipTargetKind.Active ? target.component.owner : target.component);
        if (last.binding?.priority is { } lastPriority && priority is { } ownPriority
            && lastPriority.CompareTo(ownPriority) > 0 && last.frame >= Time.frameCount - 1) return false;
        last.binding = this;
        last.frame = Time.frameCount;
        return true;
    }

    /// <summary>
    /// Whether a component that the clip writes was destroyed. Transforms needn't be checked: when one is destroyed or replaced, the root's
    /// hierarchy stamp changes.
    /// </summary>
    bool HasDestroyedTarget()
    {
        for (int i = _firstOther; i < _targets.Length; i++)
            if (_targets[i].component.isDestroyed) return true;
        return false;
    }

    void Bind()
    {
        var found = new List<ClipTarget>(clip.curves.Length);
        for (int i = 0; i < clip.curves.Length; i++)
            if (Find(clip.curves[i], _pieces.offsets[i], _pieces.counts[i]) is { } target) found.Add(target);
        // Positions, rotations and scales first, then the others grouped by component, so that each component is notified only once.
        var order = new Dictionary<Component, long>();
        _firstOther = 0;
        foreach (ClipTarget target in found)
        {
            order.TryAdd(target.component, order.Count);
            if (target.isPose) _firstOther++;
        }
        _targets = [.. found];
        Array.Sort(Array.ConvertAll(_targets, t => (t.isPose ? 0 : 1L << 62) + (order[t.component] << 32) + t.offset), _targets);
        _hasEulerAngles = found.Exists(target => target.isEuler);

        var poses = new List<ClipPose>();
        for (int i = 0, end = 0; i < _firstOther; i = end)
        {
            while (end < _firstOther && ReferenceEquals(_targets[end].component, _targets[i].component)) end++;
            poses.Add(new ClipPose(_targets.AsSpan(i, end - i)));
        }
        _poses = [.. poses];
    }

    ClipTarget? Find(in FieldCurve curve, int offset, int count)
    {
        if (count == 0) return null;
        string path = curve.path ?? "", type = curve.type ?? "", field = curve.field ?? "";
        if (_root.rawTransform.Find(path) is not { } transform) return WarnAndSkip($"there is no object \"{path}\" to animate");
        if (type == "Engine.SceneObject" && field == "active")
            return CheckCount(new ClipTarget(ClipTargetKind.Active, transform, offset, 1));
        if (TypeTable.Find(type) is not { } componentType || transform.GetComponent(componentType.Type) is not { } component)
            return WarnAndSkip($"{Owner()} has no component {type}");

        if (component is Transform)
        {
            if (field == "localPosition") return CheckCount(new ClipTarget(ClipTargetKind.Position, component, offset, 3));
            if (field == "localScale") return CheckCount(new ClipTarget(ClipTargetKind.Scale, component, offset, 3));
            if (field == ROTATION) return CheckCount(new ClipTarget(ClipTargetKind.Rotation, component, offset, 4));
            if (field == EULER_ANGLES) return CheckCount(new ClipTarget(ClipTargetKind.Rotation, component, offset, 3) { isEuler = true });
        }
        if (field == "enabled") return CheckCount(new ClipTarget(ClipTargetKind.Enabled, component, offset, 1));
        if (component is Renderer && field.StartsWith(MATERIAL, StringComparison.Ordinal))
        {
            int property = ShaderProperties.IdOf(field[MATERIAL.Length..]);
            return CheckCount(count == 1
                ? new ClipTarget(ClipTargetKind.MaterialNumber, component, offset, 1) { property = property }
                : new ClipTarget(ClipTargetKind.MaterialVector, component, offset, 4) { property = property });
        }
        if (TypeTable.Get(component.GetType()).FindField(field) is not { NumberCount: > 0 } stored)
            return WarnAndSkip($"the component {type} of {Owner()} has no field {field} that consists of numbers");
        return CheckCount(new ClipTarget(ClipTargetKind.Field, component, offset, stored.NumberCount) { field = stored });

        ClipTarget? CheckCount(ClipTarget target) =>
            target.count == count ? target : WarnAndSkip($"{path}:{field} consists of {target.count} numbers, but its curve has {count}");

        string Owner() => path.Length > 0 ? $"the object \"{path}\"" : "the animated object";

        ClipTarget? WarnAndSkip(string fault)
        {
            clip.Warn(fault);
            return null;
        }
    }

    sealed class Switcher
    {
        public ClipBinding? binding;
        public int frame;
    }
}
