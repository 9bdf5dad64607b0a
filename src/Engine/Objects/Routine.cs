namespace Engine;

public abstract partial class Component
{
    public void StopAllRoutines() { }
}
