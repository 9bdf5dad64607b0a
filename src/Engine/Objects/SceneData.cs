using System.Collections.Generic;

namespace Engine;

/// <summary>What stands behind a <see cref="Scene"/>.</summary>
sealed class SceneData(string name)
{
    public readonly string name = name;
    public readonly List<Transform> roots = [];
    public bool isLoaded = true;
}
