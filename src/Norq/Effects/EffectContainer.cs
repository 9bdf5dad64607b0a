using Engine.Entities;

namespace Norq;

/// <summary>
/// An effect that ends when the entity with this buffer is destroyed. The buffer then remains until <see cref="EffectSystem"/> has ended
/// its effects.
/// </summary>
public struct EffectContainer : IBufferElement, ICleanup
{
    public Entity fx;
    public int id;
}
