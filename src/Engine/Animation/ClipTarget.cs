using System;
using System.Runtime.InteropServices;

namespace Engine;

enum ClipTargetKind : byte { Position, Rotation, Scale, Active, Enabled, MaterialNumber, MaterialVector, Field }

/// <summary>
/// One value that a clip animates, such as a component's field, and where its numbers are in <see cref="ClipBinding.values"/>.
/// </summary>
readonly struct ClipTarget(ClipTargetKind kind, Component component, int offset, int count)
{
    /// <summary>The animated component. If the clip activates or deactivates a whole object, this is the object's transform.</summary>
    public readonly Component component = component;
    /// <summary>Index of the value's first number in <see cref="ClipBinding.values"/>, and how many numbers its curve has.</summary>
    public readonly int offset = offset, count = count;
    public readonly ClipTargetKind kind = kind;

    public StoredField? field { get; init; }
    public int property { get; init; }
    public bool isEuler { get; init; }
    public bool isPose => kind <= ClipTargetKind.Scale;
    public bool isMaterialProperty => kind is ClipTargetKind.MaterialNumber or ClipTargetKind.MaterialVector;
    public bool isSwitch => kind is ClipTargetKind.Active or ClipTargetKind.Enabled;

    public static Vector3 Vector(ReadOnlySpan<float> values, int offset) => MemoryMarshal.Cast<float, Vector3>(values.Slice(offset, 3))[0];
    public static Quaternion Rotation(ReadOnlySpan<float> values, int offset) =>
        MemoryMarshal.Cast<float, Quaternion>(values.Slice(offset, 4))[0];
    public void SetRotation(Span<float> values, Quaternion rotation) =>
        MemoryMarshal.Cast<float, Quaternion>(values.Slice(offset, 4))[0] = rotation;

    /// <summary>Whether both targets are the same field of the same component.</summary>
    public bool IsSameAs(in ClipTarget other) =>
        ReferenceEquals(component, other.component) && kind == other.kind
        && ReferenceEquals(field, other.field) && property == other.property;

    /// <summary>
    /// Blends from the value <paramref name="from"/> to this target's value in <paramref name="values"/>, which is replaced by the result.
    /// </summary>
    /// <param name="lastDifference">
    /// For rotations: the difference between the two values in the previous frame; initially the identity. Prevents a blend from
    /// suddenly changing its direction of rotation.
    /// </param>
    public void Mix(ReadOnlySpan<float> from, Span<float> values, float weight, ref Quaternion lastDifference)
    {
        if (kind == ClipTargetKind.Rotation)
        {
            Quaternion start = Rotation(from, 0), end = Rotation(values, offset), difference = Quaternion.Inverse(start) * end;
            float sign = Quaternion.Dot(lastDifference, difference) < 0 ? -1 : 1;
            lastDifference = new Quaternion(difference.native * sign);
            SetRotation(values, new Quaternion(start.native * (1 - weight) + end.native * (sign * weight)).normalized);
        }
        else
            for (int i = 0; i < count; i++) values[offset + i] = from[i] + (values[offset + i] - from[i]) * weight;
    }

    /// <summary>
    /// Writes the value to the component. Returns true if this changed a field directly instead of through its property, so that the
    /// component must be notified.
    /// </summary>
    public bool Write(ReadOnlySpan<float> values)
    {
        switch (kind)
        {
            case ClipTargetKind.Position:
                ((Transform)component).localPosition = Vector(values, offset);
                return false;
            case ClipTargetKind.Rotation:
                ((Transform)component).localRotation = Rotation(values, offset);
                return false;
            case ClipTargetKind.Scale:
                ((Transform)component).localScale = Vector(values, offset);
                return false;
            case ClipTargetKind.Active:
                component.owner.SetActive(values[offset] >= 0.5f);
                return false;
            case ClipTargetKind.Enabled:
                bool isEnabled = values[offset] >= 0.5f;
                if (isEnabled != component.isEnabledSelf) component.isEnabledSelf = isEnabled;
                return false;
            case ClipTargetKind.MaterialNumber:
                ((Renderer)component).SetProperty(property, values[offset]);
                return false;
            case ClipTargetKind.MaterialVector:
                ((Renderer)component).SetProperty(property,
                    new Vector4(values[offset], values[offset + 1], values[offset + 2], values[offset + 3]));
                return false;
            default:
                return field!.SetNumbers(component, values.Slice(offset, count));
        }
    }

    /// <summary>Stores the component's current value in <paramref name="values"/>.</summary>
    public void Read(Span<float> values)
    {
        Span<float> numbers = values[offset..];
        switch (kind)
        {
            case ClipTargetKind.Position: SetVector(numbers, ((Transform)component).localPosition); break;
            case ClipTargetKind.Scale: SetVector(numbers, ((Transform)component).localScale); break;
            case ClipTargetKind.Rotation: SetRotation(values, ((Transform)component).localRotation); break;
            case ClipTargetKind.Active: numbers[0] = component.owner.activeSelf ? 1 : 0; break;
            case ClipTargetKind.Enabled: numbers[0] = component.isEnabledSelf ? 1 : 0; break;
            case ClipTargetKind.MaterialNumber: numbers[0] = ((Renderer)component).GetProperty(property).value.x; break;
            case ClipTargetKind.MaterialVector:
                Vector4 value = ((Renderer)component).GetProperty(property).value;
                numbers[0] = value.x;
                numbers[1] = value.y;
                numbers[2] = value.z;
                numbers[3] = value.w;
                break;
            default:
                for (int i = 0; i < count; i++) numbers[i] = field!.GetNumber(component, i);
                break;
        }
    }

    static void SetVector(Span<float> values, Vector3 value)
    {
        values[0] = value.x;
        values[1] = value.y;
        values[2] = value.z;
    }
}

/// <summary>
/// The position, rotation and scale that a clip animates on one transform. Writing them together is faster than one by one.
/// </summary>
readonly struct ClipPose
{
    readonly Transform _transform;
    /// <summary>
    /// Where the position, the rotation and the scale start in <see cref="ClipBinding.values"/>; -1 for each that the clip doesn't animate.
    /// </summary>
    readonly int _position = -1, _rotation = -1, _scale = -1;

    /// <param name="targets">The clip's targets for the position, rotation and scale of one transform.</param>
    public ClipPose(ReadOnlySpan<ClipTarget> targets)
    {
        _transform = (Transform)targets[0].component;
        foreach (ref readonly ClipTarget target in targets)
        {
            if (target.kind == ClipTargetKind.Position) _position = target.offset;
            else if (target.kind == ClipTargetKind.Rotation) _rotation = target.offset;
            else _scale = target.offset;
        }
    }

    public void Write(ReadOnlySpan<float> values) => _transform.Animate(
        _position < 0 ? _transform.localPosition : ClipTarget.Vector(values, _position),
        _rotation < 0 ? _transform.localRotation : ClipTarget.Rotation(values, _rotation).normalized,
        _scale < 0 ? _transform.localScale : ClipTarget.Vector(values, _scale));
}
