namespace Engine;

public partial class Object
{
    /// <summary>Keeps an object when its scene is unloaded, with the whole hierarchy that it belongs to.</summary>
    public static void DontDestroyOnLoad(Object? target)
    {
        if (target == null) return;
        if (target is SceneObject obj) Scene.Keep(obj.transform.root);
        else if (target is Component component) Scene.Keep(component.transform.root);
    }
}
