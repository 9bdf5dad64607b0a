namespace Engine.Entities;

/// <summary>Where an entity is: in the world, or within its <see cref="Parent"/>.</summary>
public struct LocalTransform : IComponent
{
    public Vector3 Position;
    /// <summary>The same for all axes.</summary>
    public float Scale;
    public Quaternion Rotation;

    public LocalTransform(Vector3 position, Quaternion rotation, float scale = 1)
    {
        Position = position;
        Scale = scale;
        Rotation = rotation;
    }

    public static LocalTransform Identity => new(default, Quaternion.identity);

    /// <summary>Where a point of its own space is.</summary>
    public readonly Vector3 TransformPoint(Vector3 point) => Position + Rotation * (point * Scale);

    public readonly Matrix4x4 ToMatrix() => Matrix4x4.TRS(Position, Rotation, new Vector3(Scale, Scale, Scale));

    /// <summary>The pose of a matrix without shear. Its first column gives the scale.</summary>
    public static LocalTransform FromMatrix(in Matrix4x4 matrix) =>
        new(matrix.GetPosition(), matrix.rotation, new LocalToWorld { Value = matrix }.Scale());
}

/// <summary>
/// The pose is relative to this entity, if there is one that has a pose.
/// When it is destroyed, who hangs below it stays where he is.
/// </summary>
public struct Parent : IComponent
{
    public Entity Value;
}

/// <summary>The matrix that takes the entity's own points into the world, made anew in each frame.</summary>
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
    /// <summary>The length of the right axis: the same for all of them.</summary>
    public static float Scale(this in LocalToWorld matrix) => matrix.Value.MultiplyVector(Vector3.right).magnitude;
}
