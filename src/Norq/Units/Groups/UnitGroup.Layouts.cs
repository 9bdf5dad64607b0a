using Engine;
using Engine.Entities;

namespace Norq;

// Where members stand.
public partial struct UnitGroup
{
    /// <summary>The radius of the slots as they are.</summary>
    public static float UpdatePlacements(Buffer<Placement> placements, Others units) => 0;
    public static float UpdatePlacementsRandom(Buffer<Placement> placements, Others units) => 0;
    public static float UpdatePlacementsToSquare(Buffer<Placement> placements, Others units) => 0;

    /// <summary>The slot of the member at the index, in the world.</summary>
    public static Vector3 GetDestination(in LocalTransform leader, Buffer<Placement> placements, Buffer<PlacementRedirectIndex> redirects, int index)
    {
        if ((uint)index >= (uint)placements.Length) return leader.Position;
        int slot = index < redirects.Length ? redirects[index].value : index;
        // A removal can leave numbers behind that lead nowhere: then its own slot is still free.
        return leader.TransformPoint(placements[slot < placements.Length ? slot : index].relative);
    }
}
