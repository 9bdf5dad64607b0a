using Engine;
using Engine.Entities;

namespace Norq;

// Groups under the pointer, and the line that shows where they go.
public sealed partial class UnitGroupSystem
{
    /// <summary>The group nearest to the ray among those with the mark; the null entity when there is none.</summary>
    public Entity Pick(Camera camera, Vector3 screenPoint, float radius, int mark) => Entity.Null;
    /// <summary>The same by single members.</summary>
    public Entity PickPlacements(Camera camera, Vector3 screenPoint, float radius, int mark) => Entity.Null;

    public void RenderMarchLine(Entity leader, LineRenderer line) { }
}
