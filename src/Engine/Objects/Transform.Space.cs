namespace Engine;

// Rotates and moves transforms, and converts between local and world space.
public partial class Transform
{
    public Vector3 TransformPoint(Vector3 position) => LocalToWorld.MultiplyPoint3x4(position);
    public Vector3 TransformPoint(float x, float y, float z) => TransformPoint(new Vector3(x, y, z));
    public Vector3 InverseTransformPoint(Vector3 position) => ToLocalPoint(position);
    public Vector3 InverseTransformPoint(float x, float y, float z) => ToLocalPoint(new Vector3(x, y, z));

    /// <summary>Directions are rotated, but not scaled or moved.</summary>
    public Vector3 TransformDirection(Vector3 direction) => rotation * direction;
    public Vector3 TransformDirection(float x, float y, float z) => TransformDirection(new Vector3(x, y, z));
    public Vector3 InverseTransformDirection(Vector3 direction) => Quaternion.Inverse(rotation) * direction;
    public Vector3 InverseTransformDirection(float x, float y, float z) => InverseTransformDirection(new Vector3(x, y, z));

    /// <summary>Vectors are rotated and scaled, but not moved.</summary>
    public Vector3 TransformVector(Vector3 vector) => LocalToWorld.MultiplyVector(vector);
    public Vector3 TransformVector(float x, float y, float z) => TransformVector(new Vector3(x, y, z));
    public Vector3 InverseTransformVector(Vector3 vector) => ToLocalVector(vector);
    public Vector3 InverseTransformVector(float x, float y, float z) => ToLocalVector(new Vector3(x, y, z));

    public void Translate(Vector3 translation, Space relativeTo = Space.Self) =>
        position += relativeTo == Space.World ? translation : TransformDirection(translation);
    public void Translate(float x, float y, float z, Space relativeTo = Space.Self) => Translate(new Vector3(x, y, z), relativeTo);
    /// <param name="relativeTo">Null is the world.</param>
    public void Translate(Vector3 translation, Transform? relativeTo) =>
        position += relativeTo == null ? translation : relativeTo.TransformDirection(translation);
    public void Translate(float x, float y, float z, Transform? relativeTo) => Translate(new Vector3(x, y, z), relativeTo);

    public void Rotate(Vector3 eulers, Space relativeTo = Space.Self) => Rotate(Quaternion.Euler(eulers), relativeTo);
    public void Rotate(float xAngle, float yAngle, float zAngle, Space relativeTo = Space.Self) =>
        Rotate(Quaternion.Euler(xAngle, yAngle, zAngle), relativeTo);
    public void Rotate(Vector3 axis, float angle, Space relativeTo = Space.Self) => Rotate(Quaternion.AngleAxis(angle, axis), relativeTo);

    void Rotate(Quaternion turn, Space relativeTo)
    {
        if (relativeTo == Space.World) rotation = turn * rotation;
        else localRotation = _localRotation * turn;
    }

    /// <summary>Moves the transform around an axis through a point in the world, and rotates it by the same angle.</summary>
    public void RotateAround(Vector3 point, Vector3 axis, float angle)
    {
        Quaternion turn = Quaternion.AngleAxis(angle, axis);
        SetPositionAndRotation(point + turn * (position - point), turn * rotation);
    }

    /// <summary>Points the z axis at the target. Does nothing without a target.</summary>
    public void LookAt(Transform? target) => LookAt(target, Vector3.up);
    public void LookAt(Transform? target, Vector3 worldUp)
    {
        if (target != null) LookAt(target.position, worldUp);
    }

    public void LookAt(Vector3 worldPosition) => LookAt(worldPosition, Vector3.up);
    /// <summary>Keeps the rotation if the transform is at that position or extremely close to it.</summary>
    public void LookAt(Vector3 worldPosition, Vector3 worldUp)
    {
        Vector3 direction = worldPosition - position;
        if (direction.normalized != Vector3.zero) rotation = Quaternion.LookRotation(direction, worldUp);
    }
}
