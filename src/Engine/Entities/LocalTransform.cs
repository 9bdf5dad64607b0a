namespace Engine.Entities;

/// <summary>Position, rotation and scale of an entity, relative to its <see cref="Parent"/> or else to the world.</summary>
public struct LocalTransform : IComponent
{
    public Vector3 Position;
    /// <summary>Scale factor for all three axes.</summary>
    public float Scale;
    public Quaternion Rotation;

    public LocalTransform(Vector3 position, Quaternion rotation, float scale = 1)
    {
        Position = position;
        Scale = scale;
        Rotation = rotation;
    }

    public static LocalTransform Identity => new(default, Quaternion.identity);

    /// <summary>Converts a point from the entity's local space to that of its parent, or to world space if it has none.</summary>
    public readonly Vector3 TransformPoint(Vector3 point) => Position + Rotation * (point * Scale);

    public readonly Matrix4x4 ToMatrix() => Matrix4x4.TRS(Position, Rotation, new Vector3(Scale, Scale, Scale));

    /// <summary>Returns the transform of a matrix without shear. Uses the length of the first column as the scale of all axes.</summary>
    public static LocalTransform FromMatrix(in Matrix4x4 matrix) =>
        new(matrix.GetPosition(), matrix.rotation, new LocalToWorld { Value = matrix }.Scale());
}

/// <summary>
/// The entity that <see cref="LocalTransform"/> is relative to. Ignored if that entity has neither a transform nor a matrix.
/// When the parent is destroyed, its children stay where they are.
/// </summary>
public struct Parent : IComponent
{
    public Entity Value;
}

/// <summary>Matrix from the entity's local space to world space, normally updated by <see cref="LocalToWorldSystem"/>.</summary>
public struct LocalToWorld : IComponent
{
    public Matrix4x4 Value;

    public readonly Vector3 Position => Value.GetPosition();
    public readonly Quaternion Rotation => Value.rotation;
    public readonly Vector3 Right => Value.MultiplyVector(Vector3.right).normalized;
    public readonly Vector3 Up => Value.MultiplyVector(Vector3.up).normalized;
    public readonly Vector3 Forward => Value.MultiplyVector(Vector3.forward).normalized;
}

public static class LocalToWorldExtensions
{
    /// <summary>Returns the scale of a matrix that scales all axes equally: the length of its right axis.</summary>
    public static float Scale(this in LocalToWorld matrix) => matrix.Value.MultiplyVector(Vector3.right).magnitude;
}
