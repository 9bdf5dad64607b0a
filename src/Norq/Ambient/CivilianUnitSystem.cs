using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>People who walk the map's roads.</summary>
public sealed partial class CivilianUnitSystem : GameSystem
{
    public Entity Create(Transform trans, UnitData data, Color color, byte priority = 0) => Entity.Null;
    public void Remove(Entity e) { }

    public void March(Entity e, Vector3 destination) { }
    public void MarchVertical(Entity e, Vector3 destination, float altitude) { }
    public void MarchPolar(Entity e, Vector3 destination, Vector3 anchor, float duration) { }
    public void Fly(Entity e, Transform destination) { }
    public bool IsMarchDone(Entity e) => false;
    public void SetPosForcedly(Entity e, Transform trans) { }

    /// <summary>How long it takes, -1 when there is none.</summary>
    public float PlayAnimation(Entity e, UnitData.Animation animation, UnitData.AnimationMode mode = default) => -1;
    public void Fade(Entity e, float from, float to, float duration) { }
    public void SetLookAtTarget(Entity e, Vector3 target) { }
    public void LookAtPos(Entity e, Vector3 target) => SetLookAtTarget(e, target);
}
