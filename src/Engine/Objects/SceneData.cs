using System.Collections.Generic;

namespace Engine;

/// <summary>The data of a scene. <see cref="Scene"/> is a handle to it.</summary>
sealed class SceneData(string name)
{
    public readonly string name = name;
    public readonly List<Transform> roots = [];
    public bool isLoaded = true;
}
