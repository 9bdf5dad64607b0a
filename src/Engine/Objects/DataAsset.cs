namespace Engine;

/// <summary>Base class for custom asset types, such as game settings.</summary>
[Stored]
public abstract partial class DataAsset : Object
{
}
