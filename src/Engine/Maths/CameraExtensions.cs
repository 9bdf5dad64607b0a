namespace Engine;

public static partial class CameraExtensions
{
    /// <summary>
    /// Finds the visible part of the horizontal plane at height h, as bounds of x and z. Returns false if the horizon is in view.
    /// The plane must be in front of the camera.
    /// </summary>
    /// <param name="blr">This ray and the next three go through the corners of the view.</param>
    public static bool TryGetVisibleRect(Ray blr, Ray ulr, Ray urr, Ray brr, float h, out Rect rect)
    {
        rect = default;
        float a = blr.direction.y, b = ulr.direction.y, c = urr.direction.y, d = brr.direction.y;
        if (!(a > 0 && b > 0 && c > 0 && d > 0) && !(a < 0 && b < 0 && c < 0 && d < 0)) return false;
        Vector3 bl = GeometryUtils.IntersectXZPlane(blr, h), ul = GeometryUtils.IntersectXZPlane(ulr, h);
        Vector3 ur = GeometryUtils.IntersectXZPlane(urr, h), br = GeometryUtils.IntersectXZPlane(brr, h);
        Vector3 min = Vector3.Min(Vector3.Min(bl, ul), Vector3.Min(ur, br)), max = Vector3.Max(Vector3.Max(bl, ul), Vector3.Max(ur, br));
        rect = Rect.MinMaxRect(min.x, min.z, max.x, max.z);
        return true;
    }
}
