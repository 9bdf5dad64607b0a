namespace Engine;

/// <summary>The base of authored assets that hold data.</summary>
[Stored]
public abstract partial class DataAsset : Object
{
}
