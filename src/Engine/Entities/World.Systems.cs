namespace Engine.Entities;

public sealed partial class World
{
    void DisposeSystems() { }
}
