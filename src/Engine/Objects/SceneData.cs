using System.Collections.Generic;

namespace Engine;

/// <summary>What stands behind a <see cref="Scene"/>.</summary>
sealed class SceneData(string name, ulong origin = 0)
{
    public readonly string name = name;
    /// <summary>The file that it was opened from, which tells scenes of one name apart; 0 for none.</summary>
    public readonly ulong origin = origin;
    public readonly List<Transform> roots = [];
    public bool isLoaded = true;
}
