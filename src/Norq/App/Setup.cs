using Engine;
using Norq.Archive;

namespace Norq;

/// <summary>Stands in the start scene and brings the program to life there.</summary>
[Stored]
public sealed partial class Setup : Component
{
    /// <summary>The start scene, which is built into the program.</summary>
    public const string SCENE = "Setup";

    /// <summary>Starts the game in an engine that has just started.</summary>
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

/// <summary>On the framework's object it takes the place of the entry script.</summary>
[Stored]
public abstract partial class FrameworkCustomSetup : Component
{
    public abstract void Setup();
}
