namespace Engine;

/// <summary>A component that can be switched on and off.</summary>
[Stored]
public abstract partial class Behaviour : Component
{
    public bool enabled
    {
        get => isEnabledSelf;
        set => isEnabledSelf = value;
    }
}
