using Engine.Entities;

namespace Norq;

/// <summary>An effect that ends when the entity with this buffer is destroyed. The buffer remains until its effects have ended.</summary>
public struct EffectContainer : IBufferElement, ICleanup
{
    public Entity fx;
    public int id;
}
