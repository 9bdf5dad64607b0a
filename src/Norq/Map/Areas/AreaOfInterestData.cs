using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Tells jobs which map cells contain an obstacle or don't allow building. Exists only while a map is loaded.</summary>
public struct AreaOfInterestData : IComponent
{
    public Vector2Int size;
    /// <summary>One byte per cell: 1 if building is forbidden there or there is an obstacle.</summary>
    public NativeArray<byte> restrictedAndObstacles;

    /// <summary>Whether building is forbidden at a position, or an obstacle is there. Always true outside the map.</summary>
    public readonly bool IsRestrictionOrObstacle(Vector2 position)
    {
        bool isInside = position.x >= 0 && position.y >= 0 && position.x < size.x && position.y < size.y;
        return !isInside || restrictedAndObstacles[(int)position.x + size.x * (int)position.y] == 1;
    }
}
