namespace Engine;

/// <summary>A scene in a bundle. Its roots are templates, which are copied together when the scene is opened.</summary>
[Stored]
public sealed partial class StoredScene : Object
{
    public SceneObject[] roots = [];
}
