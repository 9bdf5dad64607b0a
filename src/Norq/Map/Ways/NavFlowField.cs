using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// A question for the ways of a crowd: how everybody in a square around a point gets there. With a list of <see cref="NavFlow"/>
/// beside it, the <see cref="NavigationSystem"/> answers it within the frame.
/// </summary>
public struct NavFlowField : IComponent
{
    public NavStatus status;
    /// <summary>The asker's own.</summary>
    public float sizePerNode;
    /// <summary>The square's side in cells.</summary>
    public int dim;
    public Vector2 center;
}

/// <summary>The next step from a cell of the square, row by row.</summary>
public struct NavFlow : IBufferElement
{
    /// <summary>Up is where z grows, right where x does.</summary>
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
