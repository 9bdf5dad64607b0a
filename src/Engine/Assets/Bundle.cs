using System;
using System.Collections.Generic;
using System.Linq;

namespace Engine;

/// <summary>
/// A file of assets, templates and scenes, and the objects created from it.
/// Requests for the same asset return the same object, until the bundle is unloaded.
/// </summary>
public sealed partial class Bundle
{
    readonly BundleFile _file;
    readonly BundleBuilder _builder;
    /// <summary>Indices of the bundle's objects, by name.</summary>
    readonly ILookup<string, int> _byName;
    readonly Dictionary<(string, Type), Object?> _found = [];
    bool _isLinking, _isLinked;
    int _uploaded;

    Bundle(string path, byte[] bytes)
    {
        _file = new BundleFile(path, bytes);
        _builder = new BundleBuilder(_file);
        _builder.Build();
        _byName = Enumerable.Range(0, _file.objects.Count).ToLookup(i => _file.objects[i].Name);
    }

    public string path => _file.path;
    public bool isLoaded => s_loaded.TryGetValue(_file.name, out Bundle? known) && known == this;

    /// <summary>
    /// Loads a bundle synchronously. Bundles that it refers to may be loaded later, but must be loaded before its own assets are used.
    /// </summary>
    public static Bundle Load(string path) => Register(new Bundle(path, Files.Read(path)));

    public static BundleLoad LoadAsync(string path) => new(() => new Bundle(path, Files.Read(path)));

    /// <summary>Checks a file by building all its objects. Throws if the file is damaged.</summary>
    public static void Check(string path, byte[] bytes) => _ = new Bundle(path, bytes);

    public T? LoadAsset<T>(string name) where T : Object => (T?)LoadAsset(name, typeof(T));

    /// <summary>Returns the asset of that name and type, or null. A component is found by the name of its template.</summary>
    public Object? LoadAsset(string name, Type type)
    {
        if (!isLoaded) return null;
        Finish();
        if (!_found.TryGetValue((name, type), out Object? asset)) _found.Add((name, type), asset = Find(name, type));
        return asset;
    }

    Object? Find(string name, Type type)
    {
        object[] objects = _builder.objects;
        foreach (int i in _byName[name])
        {
            if (type.IsInstanceOfType(objects[i])) return (Object)objects[i];
            if (objects[i] is SceneObject { isDestroyed: false } template && typeof(Component).IsAssignableFrom(type)
                && template.GetComponent(type) is { } component) return component;
        }
        return null;
    }

    /// <summary>Destroys all objects that were loaded from the bundle, but not the copies of its templates.</summary>
    public void Unload()
    {
        if (!isLoaded) return;
        s_loaded.Remove(_file.name);
        object[] objects = _builder.objects;
        for (int i = objects.Length - 1; i >= 0; i--) // backwards, to destroy objects before those that they refer to
        {
            bool isTemplate = objects[i] is SceneObject { isDestroyed: false } template && template.transform.parent == null;
            if (isTemplate || objects[i] is Object and not (SceneObject or Component)) Object.DestroyNow((Object)objects[i]);
        }
    }
}
