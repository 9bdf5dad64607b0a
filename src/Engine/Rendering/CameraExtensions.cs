namespace Engine;

/// <summary>Finds what cameras see of the ground.</summary>
public static partial class CameraExtensions
{
    /// <summary>
    /// Returns where the line of sight through a screen position crosses the horizontal plane at height h, even behind the camera.
    /// </summary>
    /// <param name="position">In pixels of the screen, even if the camera has a target texture.</param>
    public static Vector3 Pick(this Camera camera, Vector3 position, float h)
    {
        if (camera.targetTexture is { } texture)
        {
            float scaleX = (float)texture.width / Window.width, scaleY = (float)texture.height / Window.height;
            position = new Vector3(position.x * scaleX, position.y * scaleY, position.z);
        }
        Vector3 hit = GeometryUtils.IntersectXZPlane(camera.ScreenPointToRay(position), h);
        return new Vector3(hit.x, h, hit.z);
    }

    /// <summary>
    /// Returns the visible part of the horizontal plane at height h, as bounds of x and z; empty if the horizon is in view.
    /// The plane must be in front of the camera.
    /// </summary>
    public static Rect GetVisibleRect(this Camera camera, float h = 0)
    {
        TryGetVisibleRect(camera, h, out Rect rect);
        return rect;
    }

    public static bool TryGetVisibleRect(this Camera camera, float h, out Rect rect) => TryGetVisibleRect(
        camera.ViewportPointToRay(new Vector3(0, 0, 0)), camera.ViewportPointToRay(new Vector3(0, 1, 0)),
        camera.ViewportPointToRay(new Vector3(1, 1, 0)), camera.ViewportPointToRay(new Vector3(1, 0, 0)), h, out rect);
}

public partial struct FrustumPlanes
{
    public static FrustumPlanes FromCamera(Camera camera) => FromWorldToViewMatrix(camera.projectionMatrix * camera.worldToCameraMatrix);
}

/// <summary>Camera data for converting world positions to screen positions.</summary>
public struct WorldToScreen
{
    public Matrix4x4 ProjectionMatrix;
    public Vector3 Position, Up, Right, Forward;
    public float PixelWidth, PixelHeight, ScaleFactor;

    public static WorldToScreen Create(Camera camera, float scaleFactor)
    {
        Transform transform = camera.transform;
        return new WorldToScreen
        {
            ProjectionMatrix = camera.projectionMatrix, Position = transform.position,
            Up = transform.up, Right = transform.right, Forward = transform.forward,
            PixelWidth = camera.pixelWidth, PixelHeight = camera.pixelHeight, ScaleFactor = scaleFactor,
        };
    }
}
