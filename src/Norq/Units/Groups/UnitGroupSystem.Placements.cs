using Engine;
using Engine.Entities;

namespace Norq;

// Where members stand and what they look like.
public sealed partial class UnitGroupSystem
{
    public void SetPlacement(Entity leader, Entity member, bool invincible, Vector3 relative) { }

    /// <param name="immediate">Members don't walk there, they are there.</param>
    public void UpdatePlacements(Entity leader, bool immediate) { }
    public void UpdatePlacementsRandom(Entity leader, bool immediate) { }
    public void UpdatePlacementsToSquare(Entity leader, bool immediate) { }

    public void SetColor(Entity leader, Color color) { }
    public void SetOutline(Entity leader, bool isOn) { }
    public void SetRadius(Entity leader, float radius) { }
    public void SetHealthRatio(Entity leader, float ratio) { }
    public void SetShield(Entity leader, bool isOn) { }
    public void SetPickMark(Entity leader, int mark) { }
}
