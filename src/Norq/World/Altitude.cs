using Engine.Entities;

namespace Norq;

/// <summary>Keeps an entity on the ground, or so much above it.</summary>
public struct Altitude : IComponent, IEnableable
{
    public float offset;
}
