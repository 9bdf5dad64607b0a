using System;

namespace Engine;

/// <summary>The names of the 32 layers. Cameras and ray casts choose objects by masks with a bit for each layer.</summary>
public static class Layers
{
    public const int COUNT = 32;

    static readonly string[] s_names = new string[COUNT];

    static Layers() => s_names[0] = "Default";

    public static void Define(int layer, string name) => s_names[layer] = name;

    /// <summary>Returns -1 if no layer has that name.</summary>
    public static int Find(string name) => Array.IndexOf(s_names, name);

    public static string NameOf(int layer) => s_names[layer] ?? "";
}
