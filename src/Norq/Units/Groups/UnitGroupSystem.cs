using Engine;
using Engine.Entities;
using Engine.Events;

namespace Norq;

/// <summary>Groups of units that march and fight together, as scripts command them. A leader that it doesn't know is ignored.</summary>
[InGroup<UnitGroupSystemGroup>]
public sealed partial class UnitGroupSystem : GameSystem
{
    /// <summary>Every hit. Without it nobody is told.</summary>
    public EngineEvent<HitEvent>? onAttackEffect = new();

    /// <summary>The transform goes where the group goes.</summary>
    public Entity Create(Transform transform) => Entity.Null;
    public Entity Create(Vector3 translation, Quaternion rotation) => Entity.Null;
    public Entity Create(Vector3 translation, Quaternion rotation, string name) => Entity.Null;

    /// <summary>With all its members.</summary>
    public void Remove(Entity leader, bool keepSceneObject) { }

    public void Add(Entity leader, in UnitGroup.Placement placement) { }
    public void RemoveMember(Entity leader, Entity member) { }
    public void ClearInvalidEntityInPlacementBuffer(Entity leader) { }
}
