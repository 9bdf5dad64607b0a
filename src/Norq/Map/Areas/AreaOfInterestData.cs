using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Where nobody may build, for jobs. The <see cref="AreaOfInterestSystem"/>'s own entity has it while there is a map.</summary>
public struct AreaOfInterestData : IComponent
{
    public Vector2Int size;
    /// <summary>A byte a cell, 1 where it is so.</summary>
    public NativeArray<byte> restrictedAndObstacles;

    /// <summary>Also outside the map.</summary>
    public readonly bool IsRestrictionOrObstacle(Vector2 position)
    {
        bool isInside = position.x >= 0 && position.y >= 0 && position.x < size.x && position.y < size.y;
        return !isInside || restrictedAndObstacles[(int)position.x + size.x * (int)position.y] == 1;
    }
}
