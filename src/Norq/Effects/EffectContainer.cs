using Engine.Entities;

namespace Norq;

/// <summary>An effect that ends with the entity it is on.</summary>
public struct EffectContainer : IBufferElement
{
    public Entity fx;
    public int id;
}
