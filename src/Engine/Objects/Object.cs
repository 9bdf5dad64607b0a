namespace Engine;

/// <summary>The base of everything that lives in the engine and can be destroyed.</summary>
public class Object
{
}
