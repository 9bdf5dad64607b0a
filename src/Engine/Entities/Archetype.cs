namespace Engine.Entities;

/// <summary>
/// A set of component types to make entities with, see <see cref="World.Archetype"/>.
/// It holds for its world; the default one is empty.
/// </summary>
public readonly struct Archetype
{
    internal readonly int index;

    internal Archetype(int index) => this.index = index;
}
