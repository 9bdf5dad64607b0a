using System;

namespace Engine;

/// <summary>An object in a scene. Its transform places it in the hierarchy; other components add behaviour and anything visible.</summary>
public sealed partial class SceneObject : Object
{
    const string DEFAULT_NAME = "SceneObject";

    /// <summary>The transform, without a check whether the object was destroyed. It is also the first component.</summary>
    internal Transform rawTransform = null!;
    int _layer;
    string _tag = "Untagged";

    /// <summary>Creates an object in the active scene.</summary>
    public SceneObject() : this(DEFAULT_NAME) { }

    public SceneObject(string? name) : this(name, new Transform()) => rawTransform.EnterScene(Scene.activeData);

    public SceneObject(string? name, params Type[]? components) : this(name)
    {
        foreach (Type type in components ?? []) AddComponent(type);
    }

    /// <summary>Creates an object outside of all scenes, such as a template. It isn't active, so this can run on any thread.</summary>
    internal SceneObject(string? name, Transform transform) : this(name, componentCount: 1) => AttachStored(transform);

    /// <summary>Creates an object without components. The first component that is appended must be the transform.</summary>
    internal SceneObject(string? name, int componentCount)
    {
        this.name = name;
        _components = new Component[componentCount];
    }

    /// <summary>Creates an object that only serves to be copied. It is in no scene, so it isn't active.</summary>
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

    /// <summary>The scene that contains the object; an invalid one for templates.</summary>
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

    public ObjectFlags flags { get; set; }
    /// <summary>Whether the object is stored and copied with its parent.</summary>
    internal bool isSaved => (flags & ObjectFlags.NotSaved) == 0;

    private protected override string Description => rawTransform.PathFrom(null);
}
