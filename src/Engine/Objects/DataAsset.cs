namespace Engine;

/// <summary>The base of authored assets that hold data.</summary>
public abstract class DataAsset : Object
{
}
