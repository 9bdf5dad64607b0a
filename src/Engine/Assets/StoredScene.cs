namespace Engine;

/// <summary>A scene in a bundle. Its roots are templates, which opening the scene copies together.</summary>
[Stored]
public sealed partial class StoredScene : Object
{
    public SceneObject[] roots = [];
}
