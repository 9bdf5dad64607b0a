using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A shape that rays and triggers meet. It follows its transform; nothing pushes it.</summary>
[Stored]
public abstract partial class Collider : Component
{
    [Stored] bool _isTrigger;

    readonly Action _onMoved;
    uint _seenStamp;
    bool _isReshaped = true;

    /// <summary>Place in the tree of those that are on.</summary>
    internal int leaf = -1;
    /// <summary>Waits for its new place in the tree.</summary>
    internal bool isMoved;
    /// <summary>Waits for the next look at what triggers touch.</summary>
    internal bool isNews;
    /// <summary>What it is in contact with.</summary>
    internal readonly List<Collider> touching = [];

    /// <summary>How the shape stands in the world, once it is up to date.</summary>
    private protected Matrix4x4 toWorld, toLocal;
    private protected Bounds worldBounds;

    protected Collider() => _onMoved = MarkChanged;

    /// <summary>Whether rays and triggers meet it.</summary>
    public bool enabled { get => isEnabledSelf; set => isEnabledSelf = value; }

    /// <summary>A trigger tells the components beside it what comes and goes, see <see cref="ITriggerListener"/>.</summary>
    public bool isTrigger
    {
        get => _isTrigger;
        set
        {
            _isTrigger = value;
            MarkChanged();
        }
    }

    /// <summary>The box around it in the world.</summary>
    public Bounds bounds
    {
        get
        {
            BringUpToDate();
            return worldBounds;
        }
    }

    /// <summary>The body that it belongs to: on its own object or the nearest one above.</summary>
    public Rigidbody? body => GetComponentInParent<Rigidbody>(includeInactive: true);

    /// <summary>The point of the collider nearest to a point in the world: that point itself when it lies within.</summary>
    public Vector3 ClosestPoint(Vector3 position)
    {
        BringUpToDate();
        return FindClosest(position);
    }

    /// <summary>Tests a ray against this collider alone. A ray that begins within a shape doesn't meet it.</summary>
    public bool Raycast(Ray ray, out RaycastHit hitInfo, float maxDistance)
    {
        hitInfo = default;
        if (!isActiveAndEnabled) return false;
        BringUpToDate();
        return Meet(ray, maxDistance, ref hitInfo);
    }

    /// <summary>For a ray whose distances count in the world.</summary>
    internal abstract bool Meet(in Ray ray, float maxDistance, ref RaycastHit hit);
    internal abstract Vector3 FindClosest(Vector3 position);
    /// <summary>Sets <see cref="worldBounds"/>, and what else the shape keeps.</summary>
    private protected abstract void Place();

    /// <summary>Adds the shape's convex parts that may reach into the bounds. Spheres have none: they go by distances.</summary>
    internal virtual void GetParts(in Bounds near, List<ConvexPart> parts) { }

    internal void BringUpToDate()
    {
        uint stamp = transform.changeStamp;
        if (stamp == _seenStamp && !_isReshaped) return;
        _seenStamp = stamp;
        _isReshaped = false;
        toWorld = owner.rawTransform.LocalToWorld;
        if (!Matrix4x4.Inverse3DAffine(toWorld, ref toLocal))
        {
            toWorld = owner.rawTransform.FindSheet(1e-4f);
            if (!Matrix4x4.Inverse3DAffine(toWorld, ref toLocal)) toLocal = default;
        }
        Place();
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

    /// <summary>Right under uneven scales too.</summary>
    private protected Vector3 ToWorldNormal(Vector3 local) => toLocal.transpose.MultiplyVector(local).direction;

    /// <summary>A hit knows its collider by the number.</summary>
    private protected override void OnIdGiven(int id) => ColliderList.Name(id, this);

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
        if (hasId) ColliderList.Forget(this);
    }

    void MarkChanged() => ColliderList.MarkChanged(this);
}
