namespace Engine;

/// <summary>Base class of authored assets that hold data.</summary>
[Stored]
public abstract partial class DataAsset : Object
{
}
