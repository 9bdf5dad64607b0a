namespace Engine;

/// <summary>
/// Raycasts against all scenes. They hit enabled colliders, including triggers, at their current positions.
/// Rays can only hit shapes from outside.
/// </summary>
public static class Physics
{
    public const int ALL_LAYERS = -1;

    /// <summary>Finds the nearest collider that the ray hits.</summary>
    /// <param name="layerMask">A bit for each layer of scene objects that the ray can hit.</param>
    public static bool Raycast(Ray ray, out RaycastHit hit, float maxDistance = float.PositiveInfinity, int layerMask = ALL_LAYERS)
    {
        var search = new Nearest { ray = ray, layers = layerMask };
        ColliderList.tree.Cast(ray.origin, ray.direction, maxDistance, ref search);
        hit = search.hit;
        return search.isHit;
    }

    /// <summary>
    /// Finds all colliders that the ray hits, sorted by distance. If the array is too short, it contains the nearest ones.
    /// </summary>
    /// <returns>The number of hits in the array.</returns>
    public static int RaycastAll(Ray ray, RaycastHit[] hits, float maxDistance = float.PositiveInfinity, int layerMask = ALL_LAYERS)
    {
        if (hits.Length == 0) return 0;
        var search = new Sorted { ray = ray, layers = layerMask, hits = hits };
        ColliderList.tree.Cast(ray.origin, ray.direction, maxDistance, ref search);
        return search.count;
    }

    internal static void Reset()
    {
        ColliderList.Reset();
        TriggerContacts.Reset();
    }

    static bool Intersects(Collider collider, in Ray ray, float distance, int layers, ref RaycastHit hit) =>
        (layers >> collider.owner.layer & 1) != 0 && collider.Intersect(ray, distance, ref hit);

    struct Nearest : BoundsTree<Collider>.IVisitor
    {
        public Ray ray;
        public int layers;
        public RaycastHit hit;
        public bool isHit;

        public float Visit(Collider collider, float distance)
        {
            if (!Intersects(collider, ray, distance, layers, ref hit)) return distance;
            isHit = true;
            return hit.m_Distance;
        }
    }

    struct Sorted : BoundsTree<Collider>.IVisitor
    {
        public Ray ray;
        public int layers, count;
        public RaycastHit[] hits;

        public float Visit(Collider collider, float distance)
        {
            RaycastHit hit = default;
            if (!Intersects(collider, ray, distance, layers, ref hit)) return distance;
            int index = count < hits.Length ? count++ : count - 1;
            for (; index > 0 && hits[index - 1].m_Distance > hit.m_Distance; index--) hits[index] = hits[index - 1];
            hits[index] = hit;
            return count == hits.Length ? hits[^1].m_Distance : distance;
        }
    }
}
