using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// One clip on one object: which component and field each curve writes.
/// It is found again when objects or components came or went.
/// </summary>
sealed class ClipBinding
{
    public const string EULER_ANGLES = "localEulerAngles", ROTATION = "localRotation";
    const string MATERIAL = "material.";

    public readonly AnimationClip clip;
    /// <summary>What was evaluated last.</summary>
    public readonly float[] values;
    /// <summary>
    /// Of the timeline that plays it, and its place there. The greatest has the last word.
    /// Null where one is only posed: that is seen at once, whoever plays.
    /// </summary>
    public ((int, long), int)? turn = ((0, 0), 0);
    /// <summary>Of the animator that plays it.</summary>
    public AnimatorLayerPlayer? layer { get; init; }

    /// <summary>Who has switched an object or a component, and in which frame.</summary>
    static readonly ConditionalWeakTable<Object, Switcher> s_switchers = [];

    readonly SceneObject _root;
    readonly ClipPieces _pieces;
    ClipTarget[] _targets = [];
    /// <summary>The targets again that are transforms, each transform once; the others begin at this place.</summary>
    ClipPose[] _poses = [];
    int _others;
    uint _familyStamp;
    int _piece;
    bool _isBound, _hasAngles;

    public ClipBinding(AnimationClip clip, SceneObject root)
    {
        (this.clip, _root, _pieces) = (clip, root, clip.pieces);
        values = new float[_pieces.width];
    }

    public ReadOnlySpan<ClipTarget> targets => _targets;

    /// <summary>Finds all targets again if they may have changed. True when it did.</summary>
    public bool Refresh()
    {
        if (_isBound && _familyStamp == _root.place.familyStamp && !HasLost()) return false;
        _familyStamp = _root.place.familyStamp;
        _isBound = true;
        Bind();
        return true;
    }

    public void Evaluate(float time)
    {
        _pieces.Evaluate(time, values, ref _piece);
        if (!_hasAngles) return;
        foreach (ref readonly ClipTarget target in _targets.AsSpan())
            if (target.isEuler) target.PutRotation(values, Quaternion.Euler(ClipTarget.Vector(values, target.place)));
    }

    public void Write()
    {
        foreach (ref readonly ClipPose pose in _poses.AsSpan()) pose.Write(values);
        Write(_others, default);
    }

    /// <summary>All that the clip has moved is as on another object, where it hasn't played.</summary>
    public void PutBack(ClipBinding other)
    {
        if (!_isBound) return;
        Refresh();
        other.Refresh();
        foreach (ref readonly ClipTarget target in other._targets.AsSpan()) target.Read(values);
        Write();
        foreach (ref readonly ClipTarget target in _targets.AsSpan())
            if (target.isOfMaterial) ((Renderer)target.component).ClearProperty(target.property); // each has its own value
    }

    /// <param name="isTaken">Marks targets that somebody else writes.</param>
    public void Write(ReadOnlySpan<bool> isTaken) => Write(0, isTaken);

    void Write(int first, ReadOnlySpan<bool> isTaken)
    {
        ClipTarget[] targets = _targets;
        bool isNews = false;
        for (int i = first; i < targets.Length; i++)
        {
            ref readonly ClipTarget target = ref targets[i];
            if ((isTaken.Length == 0 || !isTaken[i]) && (!target.isSwitch || MaySwitch(target))) isNews |= target.Write(values);
            if (!isNews || i + 1 < targets.Length && ReferenceEquals(targets[i + 1].component, target.component)) continue;
            (target.component as IAnimated)?.OnAnimated();
            isNews = false;
        }
    }

    /// <summary>Only who has the last word: what others switch off and on again would begin anew in every frame.</summary>
    bool MaySwitch(in ClipTarget target)
    {
        if (layer?.IsMovedAbove(target) == true) return false;
        Switcher last = s_switchers.GetOrCreateValue(target.kind == ClipTargetKind.Active ? target.component.owner : target.component);
        if (last.binding?.turn is { } other && turn is { } own && other.CompareTo(own) > 0 && last.frame >= Time.frameCount - 1) return false;
        (last.binding, last.frame) = (this, Time.frameCount);
        return true;
    }

    /// <summary>A component can go without its object. A transform can't, and where an object goes the family changes.</summary>
    bool HasLost()
    {
        for (int i = _others; i < _targets.Length; i++)
            if (_targets[i].component.isDestroyed) return true;
        return false;
    }

    void Bind()
    {
        var found = new List<ClipTarget>(clip.curves.Length);
        for (int i = 0; i < clip.curves.Length; i++)
            if (Find(clip.curves[i], _pieces.places[i], _pieces.counts[i]) is { } target) found.Add(target);
        // First all poses, and what belongs to one component together, so that it hears of it once.
        var order = new Dictionary<Component, long>();
        _others = 0;
        foreach (ClipTarget target in found)
        {
            order.TryAdd(target.component, order.Count);
            if (target.isPose) _others++;
        }
        _targets = [.. found];
        Array.Sort(Array.ConvertAll(_targets, t => (t.isPose ? 0 : 1L << 62) + (order[t.component] << 32) + t.place), _targets);
        _hasAngles = found.Exists(target => target.isEuler);

        var poses = new List<ClipPose>();
        for (int i = 0, end = 0; i < _others; i = end)
        {
            while (end < _others && ReferenceEquals(_targets[end].component, _targets[i].component)) end++;
            poses.Add(new ClipPose(_targets.AsSpan(i, end - i)));
        }
        _poses = [.. poses];
    }

    ClipTarget? Find(in FieldCurve curve, int place, int count)
    {
        if (count == 0) return null;
        string path = curve.path ?? "", type = curve.type ?? "", field = curve.field ?? "";
        if (_root.place.Find(path) is not { } owner) return Miss($"there is no \"{path}\" to move");
        if (type == "Engine.SceneObject" && field == "active") return Fit(new ClipTarget(ClipTargetKind.Active, owner, place, 1));
        if (TypeTable.Find(type) is not { } known || owner.GetComponent(known.Type) is not { } component)
            return Miss($"\"{path}\" has no {type}");

        if (component is Transform)
        {
            if (field == "localPosition") return Fit(new ClipTarget(ClipTargetKind.Position, component, place, 3));
            if (field == "localScale") return Fit(new ClipTarget(ClipTargetKind.Scale, component, place, 3));
            if (field == ROTATION) return Fit(new ClipTarget(ClipTargetKind.Rotation, component, place, 4));
            if (field == EULER_ANGLES) return Fit(new ClipTarget(ClipTargetKind.Rotation, component, place, 3) { isEuler = true });
        }
        if (field == "enabled") return Fit(new ClipTarget(ClipTargetKind.Enabled, component, place, 1));
        if (component is Renderer && field.StartsWith(MATERIAL, StringComparison.Ordinal))
        {
            int property = ShaderProperties.IdOf(field[MATERIAL.Length..]);
            return Fit(count == 1
                ? new ClipTarget(ClipTargetKind.MaterialNumber, component, place, 1) { property = property }
                : new ClipTarget(ClipTargetKind.MaterialVector, component, place, 4) { property = property });
        }
        if (TypeTable.Get(component.GetType()).FindField(field) is not { NumberCount: > 0 } stored)
            return Miss($"{type} of \"{path}\" has no {field} that consists of numbers");
        return Fit(new ClipTarget(ClipTargetKind.Field, component, place, stored.NumberCount) { field = stored });

        ClipTarget? Fit(ClipTarget target) =>
            target.count == count ? target : Miss($"{path}:{field} has {target.count} numbers, not {count}");

        ClipTarget? Miss(string fault)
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
