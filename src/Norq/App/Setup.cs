using Engine;

namespace Norq;

/// <summary>Creates the framework in the start scene.</summary>
[Stored]
public sealed partial class Setup : Component
{
    /// <summary>Name of the start scene, one of the built-in resources.</summary>
    public const string SCENE = "Setup";

    /// <summary>Loads the start scene, which starts the game. The engine must already be running.</summary>
    public static void Open(string resources)
    {
        Resources.Open(resources);
        Framework.InitializeEntities();
        Scene.LoadAsync(SCENE, additive: false);
    }

    protected override void OnCreate()
    {
        if (!Envs.IsProduction) new SceneObject("_Console").transform.SetParent(transform);
        sceneObject.AddComponent<Framework>();
        Object.Destroy(this);
    }
}

/// <summary>
/// Base class of components that start the game without the entry script. They must be on the same object as the <see cref="Framework"/>.
/// </summary>
[Stored]
public abstract partial class FrameworkCustomSetup : Component
{
    public abstract void Setup();
}
