using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Requests a path between two points on the ground (x and z).
/// The entity also needs a buffer of <see cref="NavPathCorner"/> for the result.
/// </summary>
public struct NavPath : IComponent
{
    public static readonly NavPath INVALID = default, COMPLETE = new() { status = NavStatus.COMPLETE };

    public NavStatus status;
    public Vector2 source, destination;
    /// <summary>Not used: a search returns the same path for either value.</summary>
    public bool fallback;
    /// <summary>Whether to leave out corners if the straight line past them is free.</summary>
    public bool straighten;

    public static NavPath Create(Vector2 source, Vector2 destination, bool fallback, bool straighten) =>
        new() { status = NavStatus.PENDING, source = source, destination = destination, fallback = fallback, straighten = straighten };
}

/// <summary>A point of the path: its start, a corner, or its end.</summary>
public struct NavPathCorner : IBufferElement
{
    public Vector2 value;

    public static implicit operator NavPathCorner(Vector2 value) => new() { value = value };
}

/// <summary>State of a request for a path or a flow field.</summary>
public enum NavStatus
{
    INVALID, PENDING, PARTIAL, COMPLETE,
}
