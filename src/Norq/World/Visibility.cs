using Engine.Entities;

namespace Norq;

/// <summary>The map's camera sees it.</summary>
public struct Visibility : IComponent
{
    public bool value;
}
