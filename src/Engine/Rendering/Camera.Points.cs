namespace Engine;

// Converts between the world, the viewport (0 to 1 from the lower left corner) and the screen or target texture (in pixels).
// The z of a viewport or screen position is the distance along the camera's axis.
public sealed partial class Camera
{
    /// <summary>Returns the ray through a viewport position, from the near plane into the scene.</summary>
    public Ray ViewportPointToRay(Vector3 position, CameraEye eye = CameraEye.Mono)
    {
        Matrix4x4 toWorld = (projectionMatrix * worldToCameraMatrix).inverse;
        float x = position.x * 2 - 1, y = position.y * 2 - 1;
        Vector3 near = toWorld.MultiplyPoint(new Vector3(x, y, -1)), far = toWorld.MultiplyPoint(new Vector3(x, y, 1));
        return new Ray(near, far - near);
    }

    public Ray ScreenPointToRay(Vector3 position, CameraEye eye = CameraEye.Mono) =>
        ViewportPointToRay(ScreenToViewportPoint(position), eye);

    public Vector3 WorldToViewportPoint(Vector3 position, CameraEye eye = CameraEye.Mono)
    {
        Vector3 inCamera = worldToCameraMatrix.MultiplyPoint3x4(position);
        Vector4 clip = projectionMatrix * new Vector4(inCamera.x, inCamera.y, inCamera.z, 1);
        return new Vector3((clip.x / clip.w + 1) * 0.5f, (clip.y / clip.w + 1) * 0.5f, -inCamera.z);
    }

    public Vector3 WorldToScreenPoint(Vector3 position, CameraEye eye = CameraEye.Mono) =>
        ViewportToScreenPoint(WorldToViewportPoint(position, eye));

    public Vector3 ViewportToWorldPoint(Vector3 position, CameraEye eye = CameraEye.Mono)
    {
        Matrix4x4 projection = projectionMatrix;
        Vector4 clip = projection * new Vector4(0, 0, -position.z, 1);
        Vector3 inCamera = projection.inverse.MultiplyPoint(new Vector3(position.x * 2 - 1, position.y * 2 - 1, clip.z / clip.w));
        return worldToCameraMatrix.inverse.MultiplyPoint3x4(inCamera);
    }

    public Vector3 ScreenToWorldPoint(Vector3 position, CameraEye eye = CameraEye.Mono) =>
        ViewportToWorldPoint(ScreenToViewportPoint(position), eye);

    public Vector3 ScreenToViewportPoint(Vector3 position) => new(position.x / pixelWidth, position.y / pixelHeight, position.z);
    public Vector3 ViewportToScreenPoint(Vector3 position) => new(position.x * pixelWidth, position.y * pixelHeight, position.z);
}
