using Engine.Entities;

namespace Norq;

/// <summary>An effect that ends with this buffer's entity. The buffer remains until all its effects are ended.</summary>
public struct EffectContainer : IBufferElement, ICleanup
{
    public Entity fx;
    public int id;
}
