using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Requests a flow field: the directions in which a crowd reaches the centre of a square from each of its cells.
/// If the entity also has a buffer of <see cref="NavFlow"/>, the <see cref="NavigationSystem"/> fills it within the frame.
/// </summary>
public struct NavFlowField : IComponent
{
    public NavStatus status;
    /// <summary>Not used by the search; for the code that makes the request.</summary>
    public float sizePerNode;
    /// <summary>Side length of the square in cells.</summary>
    public int dim;
    public Vector2 center;
}

/// <summary>The next step from a cell of the square. The buffer contains the cells row by row.</summary>
public struct NavFlow : IBufferElement
{
    /// <summary>Up is towards higher z, right towards higher x.</summary>
    public enum Direction : byte { NONE, B, BR, R, UR, U, UL, L, BL }

    const float DIAGONAL = 0.70710677f;

    /// <summary>The steps as vectors of x and z.</summary>
    public static ReadOnlySpan<Vector2> DIRECTIONS => s_directions;
    static readonly Vector2[] s_directions =
    [
        new(0, 0),
        new(0, -1), new(DIAGONAL, -DIAGONAL), new(1, 0), new(DIAGONAL, DIAGONAL),
        new(0, 1), new(-DIAGONAL, DIAGONAL), new(-1, 0), new(-DIAGONAL, -DIAGONAL),
    ];

    public Direction value;

    public static implicit operator NavFlow(Direction value) => new() { value = value };
}
