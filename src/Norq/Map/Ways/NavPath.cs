using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// An entity's question for a way, on the ground: x and z. With a list of <see cref="NavPathCorner"/> beside it,
/// the <see cref="NavigationSystem"/> answers it within the frame.
/// </summary>
public struct NavPath : IComponent
{
    public static readonly NavPath INVALID = default, COMPLETE = new() { status = NavStatus.COMPLETE };

    public NavStatus status;
    public Vector2 source, destination;
    /// <summary>Travels along; all questions are treated alike.</summary>
    public bool fallback;
    /// <summary>Leaves out corners where the straight way is clear.</summary>
    public bool straighten;

    public static NavPath Create(Vector2 source, Vector2 destination, bool fallback, bool straighten) =>
        new() { status = NavStatus.PENDING, source = source, destination = destination, fallback = fallback, straighten = straighten };
}

/// <summary>Where the way turns, from its start to its end.</summary>
public struct NavPathCorner : IBufferElement
{
    public Vector2 value;

    public static implicit operator NavPathCorner(Vector2 value) => new() { value = value };
}

/// <summary>How far a question for a way has got.</summary>
public enum NavStatus
{
    INVALID, PENDING, PARTIAL, COMPLETE,
}
