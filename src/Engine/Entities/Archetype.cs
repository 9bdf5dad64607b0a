namespace Engine.Entities;

/// <summary>
/// A set of component types to create entities with, see <see cref="World.Archetype"/>. Valid only in the world that returned it; the
/// default value has no components.
/// </summary>
public readonly struct Archetype
{
    internal readonly int index;

    internal Archetype(int index) => this.index = index;
}
