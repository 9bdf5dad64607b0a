using Engine.Entities;

namespace Norq;

/// <summary>An effect that ends with the entity it is on. The list outlives that for a frame, until the last effect knows.</summary>
public struct EffectContainer : IBufferElement, ICleanup
{
    public Entity fx;
    public int id;
}
