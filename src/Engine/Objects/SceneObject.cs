using System;

namespace Engine;

/// <summary>A thing in a scene: a place in the hierarchy and what its components make of it.</summary>
public sealed partial class SceneObject : Object
{
    const string DEFAULT_NAME = "SceneObject";

    /// <summary>The transform; it is the first component too.</summary>
    internal Transform rawTransform = null!;
    int _layer;
    string _tag = "Untagged";

    /// <summary>A new object in the active scene.</summary>
    public SceneObject() : this(DEFAULT_NAME) { }

    public SceneObject(string? name) : this(name, new Transform()) => rawTransform.EnterScene(Scene.activeData);

    public SceneObject(string? name, params Type[]? components) : this(name)
    {
        foreach (Type type in components ?? []) AddComponent(type);
    }

    /// <summary>An object outside of all scenes, as templates are: never active, so it can be built on any thread.</summary>
    internal SceneObject(string? name, Transform transform) : this(name, componentCount: 1) => AttachStored(transform);

    /// <summary>The first component that is appended must be the transform.</summary>
    internal SceneObject(string? name, int componentCount)
    {
        this.name = name;
        _components = new Component[componentCount];
    }

    /// <summary>An object that only waits to be copied: outside of all scenes, never active, its components silent.</summary>
    public static SceneObject CreateTemplate(string name, Type? transform = null) =>
        new(name, transform is null ? new Transform() : (Transform)ComponentType.Of(transform).Make());

    public Transform transform
    {
        get
        {
            CheckAlive();
            return rawTransform;
        }
    }

    public SceneObject sceneObject => this;

    /// <summary>The scene it is in; none for a template.</summary>
    public Scene scene => new(transform.root.sceneData);

    /// <summary>From 0 to 31.</summary>
    public int layer
    {
        get
        {
            CheckAlive();
            return _layer;
        }
        set
        {
            CheckAlive();
            _layer = (uint)value < Layers.COUNT
                ? value
                : throw new ArgumentOutOfRangeException(nameof(value), value, "A layer is a number from 0 to 31");
        }
    }

    public string tag
    {
        get
        {
            CheckAlive();
            return _tag;
        }
        set
        {
            CheckAlive();
            _tag = value;
        }
    }

    /// <summary>What is never stored with a scene, shown for editing or unloaded as unused.</summary>
    public ObjectFlags flags { get; set; }
    /// <summary>Whether it belongs to what it is in, also in stored files and copies.</summary>
    internal bool isSaved => (flags & ObjectFlags.NotSaved) == 0;

    private protected override string Description => rawTransform.PathFrom(null);
}
