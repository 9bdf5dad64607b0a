using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Requests a flow field: for each cell of a square, the direction of the path to the square's centre.
/// The entity also needs a buffer of <see cref="NavFlow"/> for the result.
/// </summary>
public struct NavFlowField : IComponent
{
    public NavStatus status;
    /// <summary>Not used.</summary>
    public float sizePerNode;
    /// <summary>Number of cells along each side of the flow field.</summary>
    public int dim;
    public Vector2 center;
}

/// <summary>The direction in which to walk from a cell of a flow field. The buffer contains the field's cells row by row.</summary>
public struct NavFlow : IBufferElement
{
    /// <summary>The letters stand for bottom, up, left and right. Up is towards higher z, right towards higher x.</summary>
    public enum Direction : byte { NONE, B, BR, R, UR, U, UL, L, BL }

    const float DIAGONAL = 0.70710677f;

    /// <summary>The unit vector for each <see cref="Direction"/>, in map coordinates (x and z). The vector for NONE is zero.</summary>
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
