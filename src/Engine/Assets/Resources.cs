using System;

namespace Engine;

/// <summary>Assets that are installed with the program: a single bundle, opened at the start. Assets are found by their paths.</summary>
public static class Resources
{
    static Bundle? s_bundle;

    /// <summary>Opens the bundle of the program.</summary>
    public static void Open(string path) => s_bundle = Bundle.Load(path);

    /// <summary>Returns null if there is no asset of that path and type.</summary>
    public static T? Load<T>(string path) where T : Object => (T?)Load(path, typeof(T));
    public static Object? Load(string path, Type type) => s_bundle?.LoadAsset(path, type);

    internal static void Reset() => s_bundle = null;
}
