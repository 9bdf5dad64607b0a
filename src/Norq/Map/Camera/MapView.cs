using Engine;

namespace Norq;

/// <summary>
/// What the map's camera sees, written once a frame. Whoever keeps work for an unchanged view compares <see cref="Version"/> alone.
/// </summary>
public struct MapView
{
    /// <summary>How far light carries shadows across the map, and from how high above at most.</summary>
    public const float MAX_SHADOW_HORIZONTAL_DISTANCE = 3.1415f, MAX_SHADOW_HEIGHT = 12;

    public FrustumPlanes Frustum;
    /// <summary>Widened by all whose shadows fall into view.</summary>
    public FrustumPlanes ShadowFrustum;
    /// <summary>On the ground: x and z.</summary>
    public Rect VisibleRect;
    public Vector2 Center;
    public DetailsLevel Lod, LastLod;
    /// <summary>How far the change from the last level to this one has come, 1 when it is over.</summary>
    public float CrossFade;
    /// <summary>Rises whenever something here changes.</summary>
    public int Version;

    internal void Update(in FrustumPlanes frustum, Rect visibleRect, Vector2 center,
        DetailsLevel lod, DetailsLevel lastLod, float crossFade, Vector3 sun)
    {
        FrustumPlanes widened = frustum;
        // What stands beside the view may throw its shadow into it. One that falls straight down stays below its owner.
        float across = new Vector2(sun.x, sun.z).magnitude;
        if (across > 0)
        {
            Vector3 way = sun * (MAX_SHADOW_HORIZONTAL_DISTANCE / across);
            widened.Expand(new Vector3(way.x, 0, way.z));
            widened.Expand(new Vector3(0, Maths.Clamp(way.y, -MAX_SHADOW_HEIGHT, MAX_SHADOW_HEIGHT), 0));
        }
        if (frustum.Equals(Frustum) && widened.Equals(ShadowFrustum) && visibleRect.Equals(VisibleRect) && center.Equals(Center)
            && lod == Lod && lastLod == LastLod && crossFade == CrossFade) return;
        (Frustum, ShadowFrustum) = (frustum, widened);
        (VisibleRect, Center) = (visibleRect, center);
        (Lod, LastLod, CrossFade) = (lod, lastLod, crossFade);
        Version++;
    }
}

/// <summary>How closely the camera looks at the map.</summary>
public enum DetailsLevel { ULTRA, MEDIUM, LOW, CANVAS, STAR_MAP, MAX }
