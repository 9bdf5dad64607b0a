using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A shape that rays and triggers can hit. It follows its transform; there are no physical forces.</summary>
[Stored]
public abstract partial class Collider : Component
{
    [Stored] bool _isTrigger;

    readonly Action _onMoved;
    uint _lastStamp;
    bool _isReshaped = true;

    /// <summary>Index of the collider in the tree of enabled colliders; -1 if the tree doesn't contain it.</summary>
    internal int leaf = -1;
    /// <summary>Whether the collider's bounds in the tree are due for an update.</summary>
    internal bool needsTreeUpdate;
    /// <summary>Whether the collider's contacts must be checked again, see <see cref="TriggerContacts"/>.</summary>
    internal bool needsContactCheck;
    /// <summary>The colliders in contact with this one, see <see cref="TriggerContacts"/>.</summary>
    internal readonly List<Collider> touching = [];

    /// <summary>Matrices between the shape's local space and world space; valid after <see cref="Refresh"/>.</summary>
    private protected Matrix4x4 toWorld, toLocal;
    private protected Bounds worldBounds;

    protected Collider() => _onMoved = MarkChanged;

    /// <summary>If false, rays and triggers can't hit the collider.</summary>
    public bool enabled { get => isEnabledSelf; set => isEnabledSelf = value; }

    /// <summary>A trigger's contacts are reported to the components on both objects, see <see cref="ITriggerListener"/>.</summary>
    public bool isTrigger
    {
        get => _isTrigger;
        set
        {
            _isTrigger = value;
            MarkChanged();
        }
    }

    /// <summary>The axis-aligned bounds in world space.</summary>
    public Bounds bounds
    {
        get
        {
            Refresh();
            return worldBounds;
        }
    }

    /// <summary>The body that the collider belongs to: on its own object or on the nearest ancestor that has one.</summary>
    public Rigidbody? body => GetComponentInParent<Rigidbody>(includeInactive: true);

    /// <summary>
    /// Returns the point of the collider that is nearest to a position in world space. Inside a solid shape, this is the position itself.
    /// </summary>
    public Vector3 ClosestPoint(Vector3 position)
    {
        Refresh();
        return FindClosest(position);
    }

    /// <summary>Tests a ray against this collider only. The ray can only hit the shape from outside.</summary>
    public bool Raycast(Ray ray, out RaycastHit hitInfo, float maxDistance)
    {
        hitInfo = default;
        if (!isActiveAndEnabled) return false;
        Refresh();
        return Intersect(ray, maxDistance, ref hitInfo);
    }

    /// <summary>Tests a ray in world space.</summary>
    internal abstract bool Intersect(in Ray ray, float maxDistance, ref RaycastHit hit);
    internal abstract Vector3 FindClosest(Vector3 position);
    /// <summary>Updates <see cref="worldBounds"/> and other cached data of the shape.</summary>
    private protected abstract void UpdateShape();

    /// <summary>
    /// Adds the shape's convex parts that may overlap the bounds. Spheres have none, because they are tested by distance.
    /// </summary>
    internal virtual void GetParts(in Bounds near, List<ConvexPart> parts) { }

    internal void Refresh()
    {
        uint stamp = transform.changeStamp;
        if (stamp == _lastStamp && !_isReshaped) return;
        _lastStamp = stamp;
        _isReshaped = false;
        toWorld = owner.rawTransform.LocalToWorld;
        if (!Matrix4x4.Inverse3DAffine(toWorld, ref toLocal))
        {
            // An axis with a scale of zero gets a small thickness instead, so that the matrix can be inverted.
            toWorld = owner.rawTransform.LocalToWorldWithThickness(1e-4f);
            if (!Matrix4x4.Inverse3DAffine(toWorld, ref toLocal)) toLocal = default;
        }
        UpdateShape();
    }

    private protected void MarkReshaped()
    {
        _isReshaped = true;
        MarkChanged();
    }

    private protected bool SetHit(ref RaycastHit hit, in Ray ray, float distance, Vector3 normal)
    {
        hit = new RaycastHit
        {
            m_Point = ray.GetPoint(distance), m_Distance = distance, m_Normal = normal,
            m_FaceID = RaycastHit.NO_FACE, m_Collider = instanceId,
        };
        return true;
    }

    /// <summary>Transforms a normal to world space, correctly also for non-uniform scales.</summary>
    private protected Vector3 ToWorldNormal(Vector3 local) => toLocal.transpose.MultiplyVector(local).direction;

    /// <summary>Registers the collider by its id, because a <see cref="RaycastHit"/> stores only the id.</summary>
    private protected override void OnIdGiven(int id) => ColliderList.Register(id, this);

    protected override void OnEnable()
    {
        ColliderList.Add(this);
        owner.rawTransform.moved += _onMoved;
    }

    protected override void OnDisable()
    {
        owner.rawTransform.moved -= _onMoved;
        ColliderList.Remove(this);
    }

    protected override void OnDestroy()
    {
        if (hasId) ColliderList.Unregister(this);
    }

    void MarkChanged() => ColliderList.MarkChanged(this);
}
