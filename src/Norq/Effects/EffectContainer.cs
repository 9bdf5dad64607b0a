using Engine.Entities;

namespace Norq;

/// <summary>An effect that ends with this buffer's entity. The buffer outlives the entity until its effects are ended.</summary>
public struct EffectContainer : IBufferElement, ICleanup
{
    public Entity fx;
    public int id;
}
