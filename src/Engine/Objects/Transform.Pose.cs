using System;
using System.Runtime.InteropServices;

namespace Engine;

// World matrices are calculated when needed. If the matrix of a transform is marked as out of date, so are those of all its descendants.
public partial class Transform
{
    [Stored] Vector3 _localPosition;
    [Stored] Quaternion _localRotation = Quaternion.identity;
    [Stored] Vector3 _localScale = Vector3.one;

    Matrix4x4 _toWorld;
    bool _isStale = true;
    uint _stamp = 1, _seenStamp;

    /// <summary>
    /// Raised when the world matrix may have changed since it or <see cref="changeStamp"/> was last read.
    /// Not raised again until the next read.
    /// </summary>
    public event Action? moved;

    /// <summary>Changes whenever the world matrix changes. Store it to check later whether cached results are still valid.</summary>
    public uint changeStamp
    {
        get
        {
            UpdateWorldMatrix();
            return _stamp;
        }
    }

    /// <summary>Whether the world matrix may have changed since this property was last set to false.</summary>
    public bool hasChanged
    {
        get => _stamp != _seenStamp;
        set => _seenStamp = value ? changeStamp - 1 : changeStamp;
    }

    public Vector3 localPosition
    {
        get
        {
            CheckAlive();
            return _localPosition;
        }
        set
        {
            CheckAlive();
            _localPosition = value;
            OnPositionSet();
            MarkMoved();
        }
    }

    public Quaternion localRotation
    {
        get
        {
            CheckAlive();
            return _localRotation;
        }
        set
        {
            CheckAlive();
            _localRotation = value.normalized;
            MarkMoved();
        }
    }

    public Vector3 localScale
    {
        get
        {
            CheckAlive();
            return _localScale;
        }
        set
        {
            CheckAlive();
            _localScale = value;
            MarkMoved();
        }
    }

    public Vector3 localEulerAngles
    {
        get => localRotation.eulerAngles;
        set => localRotation = Quaternion.Euler(value);
    }

    public Vector3 position
    {
        get => _parent is null ? localPosition : LocalToWorld.GetPosition();
        set => localPosition = _parent is null ? value : _parent.ToLocalPoint(value);
    }

    public Quaternion rotation
    {
        get
        {
            Quaternion result = localRotation;
            for (Transform? t = _parent; t is not null; t = t._parent) result = t._localRotation * Mirrored(result, t._localScale);
            return result;
        }
        set => localRotation = _parent is null ? value : _parent.ToLocalRotation(value);
    }

    public Vector3 eulerAngles
    {
        get => rotation.eulerAngles;
        set => rotation = Quaternion.Euler(value);
    }

    /// <summary>The scale in the world. Inexact if uneven scales of ancestors shear the object.</summary>
    public Vector3 lossyScale
    {
        get
        {
            if (_parent is null) return localScale;
            Matrix4x4 unrotated = Matrix4x4.Rotate(Quaternion.Inverse(rotation)) * LocalToWorld;
            return new Vector3(unrotated.m00, unrotated.m11, unrotated.m22);
        }
    }

    public Vector3 right
    {
        get => rotation * Vector3.right;
        set => rotation = Quaternion.FromToRotation(Vector3.right, value);
    }

    public Vector3 up
    {
        get => rotation * Vector3.up;
        set => rotation = Quaternion.FromToRotation(Vector3.up, value);
    }

    public Vector3 forward
    {
        get => rotation * Vector3.forward;
        set => rotation = Quaternion.LookRotation(value);
    }

    public Matrix4x4 localToWorldMatrix => LocalToWorld;

    /// <summary>All zero if the matrix can't be inverted, for example because of a scale of zero.</summary>
    public Matrix4x4 worldToLocalMatrix
    {
        get
        {
            Matrix4x4 result = default;
            Matrix4x4.Inverse3DAffine(localToWorldMatrix, ref result);
            return result;
        }
    }

    internal ref readonly Matrix4x4 LocalToWorld
    {
        get
        {
            CheckAlive();
            UpdateWorldMatrix();
            return ref _toWorld;
        }
    }

    /// <summary>
    /// Returns the world matrix. If a single axis is scaled to zero, it gets the given thickness, so that the matrix can be inverted.
    /// </summary>
    internal Matrix4x4 LocalToWorldWithThickness(float thickness)
    {
        Matrix4x4 matrix = LocalToWorld, rotated = Matrix4x4.Rotate(rotation);
        for (int i = 0; i < 3; i++)
        {
            if (matrix.Axis(i) != Vector3.zero) continue;
            Vector3 normal = Vector3.Cross(matrix.Axis((i + 1) % 3), matrix.Axis((i + 2) % 3)).normalized * thickness;
            if (Vector3.Dot(normal, rotated.Axis(i)) < 0) normal = -normal; // a negative scale of another axis flips the cross product
            matrix.SetColumn(i, normal.xyzw(0));
        }
        return matrix;
    }

    public void GetPositionAndRotation(out Vector3 position, out Quaternion rotation)
    {
        position = this.position;
        rotation = this.rotation;
    }
    public void GetLocalPositionAndRotation(out Vector3 localPosition, out Quaternion localRotation)
    {
        localPosition = this.localPosition;
        localRotation = this.localRotation;
    }

    public void SetPositionAndRotation(Vector3 position, Quaternion rotation)
    {
        if (_parent is not null)
        {
            position = _parent.ToLocalPoint(position);
            rotation = _parent.ToLocalRotation(rotation);
        }
        SetLocalPositionAndRotation(position, rotation);
    }

    public void SetLocalPositionAndRotation(Vector3 localPosition, Quaternion localRotation)
    {
        CheckAlive();
        _localPosition = localPosition;
        _localRotation = localRotation.normalized;
        OnPositionSet();
        MarkMoved();
    }

    /// <summary>Sets an animated local position, rotation and scale. Returns early if nothing has changed, which is common.</summary>
    /// <param name="rotation">Must have a length of 1.</param>
    internal void Animate(Vector3 position, Quaternion rotation, Vector3 scale)
    {
        bool hasMoved = !position.Equals(_localPosition);
        if (!hasMoved && rotation.Equals(_localRotation) && scale.Equals(_localScale)) return;
        _localPosition = position;
        _localRotation = rotation;
        _localScale = scale;
        if (hasMoved) OnPositionSet();
        MarkMoved();
    }

    /// <summary>
    /// Lets a derived class adapt its own values to a new local position. Not called by <see cref="SetDerivedPosition"/>.
    /// </summary>
    private protected virtual void OnPositionSet() { }

    /// <summary>
    /// Sets a position that a derived class has calculated from its own values. Doesn't call <see cref="OnPositionSet"/>, which calculates
    /// those values from the position.
    /// </summary>
    private protected void SetDerivedPosition(Vector2 position)
    {
        if (_localPosition.x == position.x && _localPosition.y == position.y) return;
        _localPosition = new Vector3(position.x, position.y, _localPosition.z);
        MarkMoved();
    }

    internal Matrix4x4 LocalToParent => Matrix4x4.TRS(_localPosition, _localRotation, _localScale);

    void UpdateWorldMatrix()
    {
        if (!_isStale) return;
        Matrix4x4 local = LocalToParent;
        _toWorld = _parent is null ? local : _parent.LocalToWorld * local;
        _isStale = false;
    }

    private protected void MarkMoved()
    {
        if (_isStale) return; // the descendants are already marked, too
        _isStale = true;
        _stamp++;
        moved?.Invoke();
        if (_children is null) return;
        foreach (Transform child in CollectionsMarshal.AsSpan(_children)) child.MarkMoved();
    }

    /// <summary>
    /// Converts a point from world to local space, one ancestor after the other.
    /// Doesn't use the inverse matrix, because there is none if an axis is scaled to zero.
    /// </summary>
    Vector3 ToLocalPoint(Vector3 point)
    {
        CheckAlive();
        if (_parent is not null) point = _parent.ToLocalPoint(point);
        return Unscaled(Quaternion.Inverse(_localRotation) * (point - _localPosition), _localScale);
    }

    Vector3 ToLocalVector(Vector3 vector)
    {
        CheckAlive();
        if (_parent is not null) vector = _parent.ToLocalVector(vector);
        return Unscaled(Quaternion.Inverse(_localRotation) * vector, _localScale);
    }

    Quaternion ToLocalRotation(Quaternion world)
    {
        if (_parent is not null) world = _parent.ToLocalRotation(world);
        return Mirrored(Quaternion.Inverse(_localRotation) * world, _localScale);
    }

    static Vector3 Unscaled(Vector3 v, Vector3 scale) =>
        new(scale.x == 0 ? 0 : v.x / scale.x, scale.y == 0 ? 0 : v.y / scale.y, scale.z == 0 ? 0 : v.z / scale.z);

    /// <summary>
    /// Mirrors a rotation along the axes that have a negative scale. Each of these axes reverses the rotation about the other two axes.
    /// </summary>
    static Quaternion Mirrored(Quaternion q, Vector3 scale)
    {
        bool x = scale.x < 0, y = scale.y < 0, z = scale.z < 0;
        if (!(x | y | z)) return q;
        return new Quaternion(y != z ? -q.x : q.x, x != z ? -q.y : q.y, x != y ? -q.z : q.z, q.w);
    }

    struct WorldPose
    {
        public Vector3 position, scale;
        public Quaternion rotation;
    }

    WorldPose GetWorldPose() => new() { position = position, rotation = rotation, scale = lossyScale };

    void SetWorldPose(in WorldPose pose)
    {
        _localPosition = pose.position;
        _localRotation = pose.rotation;
        Vector3 scale = pose.scale;
        if (_parent is not null)
        {
            _localPosition = _parent.ToLocalPoint(pose.position);
            _localRotation = _parent.ToLocalRotation(pose.rotation);
            // The diagonal of this matrix is the world scale that the object would have with a local scale of 1.
            Matrix4x4 unit = Matrix4x4.Rotate(Quaternion.Inverse(pose.rotation)) * _parent.LocalToWorld * Matrix4x4.Rotate(_localRotation);
            scale = Unscaled(scale, new Vector3(unit.m00, unit.m11, unit.m22));
        }
        // Below a parent scaled to zero, the world scale is zero, too.
        // The local scale then isn't changed: if it became zero, the object would remain invisible even under another parent.
        if (scale.x == 0) scale.x = _localScale.x;
        if (scale.y == 0) scale.y = _localScale.y;
        if (scale.z == 0) scale.z = _localScale.z;
        if (scale != _localScale) _localScale = scale; // ignores rounding errors, which could add up
        OnPositionSet();
    }
}
