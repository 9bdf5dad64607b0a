using Engine;
using Norq.Archive;

namespace Norq;

/// <summary>Creates the framework in the start scene.</summary>
[Stored]
public sealed partial class Setup : Component
{
    /// <summary>Name of the start scene, which is built into the program.</summary>
    public const string SCENE = "Setup";

    /// <summary>Starts the game after the engine was started.</summary>
    public static void Open(string resources)
    {
        Lzf.Open();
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

/// <summary>If the framework's object has such a component, it is called instead of the entry script.</summary>
[Stored]
public abstract partial class FrameworkCustomSetup : Component
{
    public abstract void Setup();
}
