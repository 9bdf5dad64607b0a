using Engine.Entities;

namespace Norq;

/// <summary>Those who strike without being seen.</summary>
public static partial class ShadowUnit
{
    public struct Behaviour : IComponent;

    public static Entity Create(Entity leader, UnitData? data) => Entity.Null;
}
