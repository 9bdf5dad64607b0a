using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;

namespace Engine;

/// <summary>
/// A file of assets, templates and scenes, and the objects made from it.
/// Whoever asks for one twice gets the same one, until the bundle is unloaded.
/// </summary>
public sealed partial class Bundle
{
    readonly BundleFile _file;
    readonly BundleBuilder _builder;
    /// <summary>Places in the file.</summary>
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
    /// Reads the whole file before the call returns.
    /// Bundles that it points to may come later, but before the first asset is taken.
    /// </summary>
    public static Bundle Load(string path) => Register(new Bundle(path, File.ReadAllBytes(path)));

    public static BundleLoad LoadAsync(string path) => new(() => new Bundle(path, File.ReadAllBytes(path)));

    /// <summary>Builds all objects and forgets them. Throws what is wrong with the file.</summary>
    public static void Check(string path, byte[] bytes) => _ = new Bundle(path, bytes);

    public T? LoadAsset<T>(string name) where T : Object => (T?)LoadAsset(name, typeof(T));

    /// <summary>The asset of that name and type, null when there is none. A component is found by the name of its template.</summary>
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

    /// <summary>Destroys every object that was loaded from it. Copies of its templates live on.</summary>
    public void Unload()
    {
        if (!isLoaded) return;
        s_loaded.Remove(_file.name);
        object[] objects = _builder.objects;
        for (int i = objects.Length - 1; i >= 0; i--) // what others point to stands in front
        {
            bool isTemplate = objects[i] is SceneObject { isDestroyed: false } template && template.transform.parent == null;
            if (isTemplate || objects[i] is Object and not (SceneObject or Component)) Object.DestroyNow((Object)objects[i]);
        }
    }
}
