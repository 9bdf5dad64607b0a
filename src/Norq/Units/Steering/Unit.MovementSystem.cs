using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Turns states and slots into wishes.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class MovementSystem : GameSystem;
}
