using Engine;

namespace Norq;

/// <summary>Says in a scene what a building is worth in a battle.</summary>
[Stored, Requires(typeof(ArcadeActor))]
public sealed partial class ArcadeBuildingAuthoring : Engine.Behaviour
{
    public float radius = 1;
    public ArcadePveTroopData? troop;
    public UnitData? data;

    /// <summary>Its place on the ground; the scale's y is for its depth.</summary>
    public Rect GetRect()
    {
        Vector3 position = transform.position, scale = transform.lossyScale;
        return new Rect(position.x - radius * scale.x, position.z - radius * scale.y, 2 * radius * scale.x, 2 * radius * scale.y);
    }
}
