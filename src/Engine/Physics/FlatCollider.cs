namespace Engine;

/// <summary>An area in the xy plane.</summary>
[Stored]
public abstract partial class FlatCollider : Behaviour
{
    /// <summary>Returns the point of the area that is nearest to a position in world space: the position itself if it is inside.</summary>
    public abstract Vector2 ClosestPoint(Vector2 position);

    /// <summary>To be called after modifying the shape in place. Derived classes can then update cached data.</summary>
    public virtual void MarkChanged() { }
}

/// <summary>An area inside a polygon.</summary>
[Stored]
public sealed partial class FlatPolygon : FlatCollider
{
    /// <summary>Vertices in the object's local space.</summary>
    public Vector2[] points = [];

    public override Vector2 ClosestPoint(Vector2 position)
    {
        Vector2 nearest = position;
        float least = float.PositiveInfinity;
        bool isInside = false;
        Vector2 from = points.Length > 0 ? InWorld(points[^1]) : position;
        foreach (Vector2 point in points)
        {
            Vector2 to = InWorld(point), edge = to - from, offset = position - from;
            if (from.y > position.y != to.y > position.y && position.x < from.x + edge.x * offset.y / edge.y) isInside = !isInside;
            Vector2 near = from + edge * Maths.Clamp01(Vector2.Dot(offset, edge) / System.MathF.Max(edge.sqrMagnitude, 1e-12f));
            if ((near - position).sqrMagnitude < least)
            {
                nearest = near;
                least = (near - position).sqrMagnitude;
            }
            from = to;
        }
        return isInside ? position : nearest;
    }

    Vector2 InWorld(Vector2 point)
    {
        Vector3 world = transform.TransformPoint(new Vector3(point.x, point.y, 0));
        return new Vector2(world.x, world.y);
    }
}
