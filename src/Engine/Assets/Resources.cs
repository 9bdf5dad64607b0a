using System;

namespace Engine;

/// <summary>What is built into the program: one bundle that is there from the start, with assets known by their paths.</summary>
public static class Resources
{
    static Bundle? s_bundle;

    /// <summary>Opens the bundle of the program.</summary>
    public static void Open(string path) => s_bundle = Bundle.Load(path);

    /// <summary>Null when there is none of that path and type.</summary>
    public static T? Load<T>(string path) where T : Object => (T?)Load(path, typeof(T));
    public static Object? Load(string path, Type type) => s_bundle?.LoadAsset(path, type);

    internal static void Reset() => s_bundle = null;
}
