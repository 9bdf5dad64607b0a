namespace Engine;

/// <summary>A component that can be switched on and off.</summary>
public abstract class Behaviour : Component
{
    public bool enabled
    {
        get => isSwitchedOn;
        set => isSwitchedOn = value;
    }
}
