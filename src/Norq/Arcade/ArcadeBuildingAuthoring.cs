using Engine;

namespace Norq;

/// <summary>The values of a building in a battle scene, as set by designers.</summary>
[Stored, Requires(typeof(ArcadeActor))]
public sealed partial class ArcadeBuildingAuthoring : Engine.Behaviour
{
    public float radius = 1;
    public ArcadePveTroopData? troop;
    public UnitData? data;

    /// <summary>
    /// Returns the building's area on the ground (x and z). By convention, its size along z is scaled by the transform's y scale.
    /// </summary>
    public Rect GetRect()
    {
        Vector3 position = transform.position, scale = transform.lossyScale;
        return new Rect(position.x - radius * scale.x, position.z - radius * scale.y, 2 * radius * scale.x, 2 * radius * scale.y);
    }
}
