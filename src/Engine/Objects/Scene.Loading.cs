using System;
using System.Collections.Generic;

namespace Engine;

// Opens and closes scenes.
public readonly partial struct Scene
{
    /// <summary>
    /// Finds a stored scene by its name. Returns its root objects as templates to copy, or null if no loaded file contains the scene.
    /// Set by <see cref="Bundle"/>.
    /// </summary>
    internal static Func<string, SceneObject[]?> FindStored { get; set; } = static _ => null;

    /// <summary>Opens a stored scene in addition to the open ones, or in their place.</summary>
    public static SceneLoad LoadAsync(string name, bool additive) =>
        new(name, additive, FindStored(name) ?? throw new ArgumentException($"There is no scene \"{name}\""));

    /// <summary>Destroys the scene's objects and closes it.</summary>
    public static SceneUnload UnloadAsync(Scene scene) => new(scene._data ?? throw new ArgumentException("The scene is invalid"));

    internal static Scene Open(string name, SceneObject[] templates, bool additive)
    {
        SceneObject[] roots = Copier.Copy(templates);
        SceneData[] others = additive ? [] : s_open.ToArray();
        foreach (SceneData other in others) Close(other);

        Scene scene = Create(name);
        if (!additive) s_active = scene._data;
        List<Component> affected = Scratch<Component>.Rent();
        foreach (SceneObject root in roots) root.rawTransform.AddToRoots(scene._data);
        foreach (SceneObject root in roots) root.PropagateActivity(affected);
        SceneObject.NotifyActivity(affected);
        Scratch<Component>.Return(affected);
        return scene;
    }

    internal static void Close(SceneData scene)
    {
        for (int round = 0; round < 8 && scene.roots.Count > 0; round++) Clear(scene); // callbacks may add new objects, so try a few times
        scene.isLoaded = false;
        s_open.Remove(scene);
        if (ReferenceEquals(s_active, scene)) s_active = null;
    }

    /// <summary>Calls OnDestroy before it removes any object, so that callbacks can still use other objects of the scene.</summary>
    static void Clear(SceneData scene)
    {
        List<SceneObject> ending = Scratch<SceneObject>.Rent();
        for (int i = scene.roots.Count - 1; i >= 0; i--)
            if (i < scene.roots.Count && scene.roots[i].owner is { isEnding: false } root) root.BeginDestruction(ending);
        SceneObject.FinishDestruction(ending);
        Scratch<SceneObject>.Return(ending);
    }
}

public sealed class SceneLoad : Operation
{
    readonly string _name;
    readonly bool _additive;
    readonly SceneObject[] _templates;

    internal SceneLoad(string name, bool additive, SceneObject[] templates)
    {
        (_name, _additive, _templates) = (name, additive, templates);
        Start();
    }

    /// <summary>The opened scene; invalid until the operation is done.</summary>
    public Scene scene { get; private set; }

    protected override bool Advance()
    {
        scene = Scene.Open(_name, _templates, _additive);
        return true;
    }
}

public sealed class SceneUnload : Operation
{
    readonly SceneData _scene;

    internal SceneUnload(SceneData scene)
    {
        _scene = scene;
        Start();
    }

    protected override bool Advance()
    {
        Scene.Close(_scene);
        return true;
    }
}
