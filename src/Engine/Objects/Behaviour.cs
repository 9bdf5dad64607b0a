namespace Engine;

/// <summary>A component that can be enabled and disabled.</summary>
[Stored]
public abstract partial class Behaviour : Component
{
    public bool enabled
    {
        get => isEnabledSelf;
        set => isEnabledSelf = value;
    }
}
