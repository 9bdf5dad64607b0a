using Engine;

namespace Norq;

/// <summary>
/// What the map's camera sees. Results that depend on the view stay valid while <see cref="Version"/> is the same.
/// </summary>
public struct MapView
{
    /// <summary>
    /// The largest distances in units by which <see cref="ShadowFrustum"/> extends beyond <see cref="Frustum"/>, horizontally and
    /// vertically.
    /// </summary>
    public const float MAX_SHADOW_HORIZONTAL_DISTANCE = 3.1415f, MAX_SHADOW_HEIGHT = 12;

    public FrustumPlanes Frustum;
    /// <summary>The frustum, extended because objects just outside it may cast shadows into view.</summary>
    public FrustumPlanes ShadowFrustum;
    /// <summary>Bounding rectangle of the ground in view (x and z); empty if the horizon is in view.</summary>
    public Rect VisibleRect;
    public Vector2 Center;
    public DetailsLevel Lod, LastLod;
    /// <summary>Progress of the fade from the last level of detail to the current one; 1 when it is over.</summary>
    public float CrossFade;
    /// <summary>Increases whenever another field changes.</summary>
    public int Version;

    internal void Update(in FrustumPlanes frustum, Rect visibleRect, Vector2 center,
        DetailsLevel lod, DetailsLevel lastLod, float crossFade, Vector3 sun)
    {
        FrustumPlanes widened = frustum;
        // Objects beside the view may cast shadows into it, unless the light falls straight down.
        float across = new Vector2(sun.x, sun.z).magnitude;
        if (across > 0)
        {
            Vector3 shadow = sun * (MAX_SHADOW_HORIZONTAL_DISTANCE / across);
            widened.Expand(new Vector3(shadow.x, 0, shadow.z));
            widened.Expand(new Vector3(0, Maths.Clamp(shadow.y, -MAX_SHADOW_HEIGHT, MAX_SHADOW_HEIGHT), 0));
        }
        if (frustum.Equals(Frustum) && widened.Equals(ShadowFrustum) && visibleRect.Equals(VisibleRect) && center.Equals(Center)
            && lod == Lod && lastLod == LastLod && crossFade == CrossFade) return;
        Frustum = frustum;
        ShadowFrustum = widened;
        VisibleRect = visibleRect;
        Center = center;
        Lod = lod;
        LastLod = lastLod;
        CrossFade = crossFade;
        Version++;
    }
}

/// <summary>Levels of detail of the map, from near to far.</summary>
public enum DetailsLevel { ULTRA, MEDIUM, LOW, CANVAS, STAR_MAP, MAX }
