using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Scene objects that are loaded and unloaded together. This struct is only a handle; the default value is no scene.</summary>
public readonly partial struct Scene : IEquatable<Scene>
{
    static readonly List<SceneData> s_open = [];
    /// <summary>Holds the objects that stay when their scenes are unloaded. Not in the list of open scenes.</summary>
    static SceneData s_kept = new("kept");
    static SceneData? s_active;

    readonly SceneData? _data;

    internal Scene(SceneData? data) => _data = data;

    public bool isValid => _data is not null;
    public bool isLoaded => _data is { isLoaded: true };
    public string name => _data?.name ?? "";
    public int rootCount => _data?.roots.Count ?? 0;

    /// <summary>Number of open scenes. Their indices follow the order of opening.</summary>
    public static int count => s_open.Count;
    public static Scene GetSceneAt(int index) => new(s_open[index]);

    /// <summary>The scene that new objects are added to by default. If no scene is open, an empty one is created.</summary>
    public static Scene active
    {
        get => new(activeData);
        set => s_active = value._data is { isLoaded: true } data ? data : throw new ArgumentException("Only a loaded scene can be active");
    }

    internal static SceneData activeData
    {
        get
        {
            if (s_active is null)
            {
                if (s_open.Count == 0) s_open.Add(new SceneData(""));
                s_active = s_open[0];
            }
            return s_active;
        }
    }

    internal SceneData DataOrActive => _data is { isLoaded: true } ? _data : activeData;

    /// <summary>Returns the open scene of that name, or an invalid scene if there is none.</summary>
    public static Scene Find(string name)
    {
        foreach (SceneData data in s_open)
            if (data.name == name) return new Scene(data);
        return default;
    }

    public static Scene Create(string name)
    {
        var data = new SceneData(name);
        s_open.Add(data);
        return new Scene(data);
    }

    public SceneObject[] GetRootObjects() => _data is null ? [] : _data.roots.ConvertAll(static t => t.sceneObject).ToArray();

    public static bool operator ==(Scene a, Scene b) => a.Equals(b);
    public static bool operator !=(Scene a, Scene b) => !a.Equals(b);
    public bool Equals(Scene other) => ReferenceEquals(_data, other._data);
    public override bool Equals(object? other) => other is Scene scene && Equals(scene);
    public override int GetHashCode() => _data?.GetHashCode() ?? 0;
    public override string ToString() => name;
}
