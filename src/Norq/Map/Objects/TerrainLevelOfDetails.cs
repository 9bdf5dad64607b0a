using System.Collections.Generic;
using Engine;

namespace Norq.TerrainEditor;

/// <summary>Shows different objects at each level of detail. Each node contains the objects of one level.</summary>
[Stored]
public sealed partial class TerrainLevelOfDetails : Engine.Behaviour
{
    public enum Type { DETAIL, TREE, STONE, MOUNTAIN }

    [Stored]
    public partial class Node
    {
        public List<SceneObject?> renderers = [];
    }

    public Type type;
    /// <summary>The current level of detail. Becomes 0 when the object is active for the first time.</summary>
    public int level = -1;
    /// <summary>Indexed by <see cref="DetailsLevel"/>.</summary>
    public List<Node> nodes = [];
    [Stored] bool hasCrossFade;

    public bool HasCrossFade => hasCrossFade;

    /// <summary>Shows the objects of the finest level of detail. Does nothing if the object doesn't have this component.</summary>
    public static void Reset(SceneObject target)
    {
        if (target.GetComponent<TerrainLevelOfDetails>() is { } levels) levels.SetLevel(0);
    }

    public void SetLevel(int n)
    {
        if (n == level) return;
        SetEnabled(level, false);
        level = n;
        SetEnabled(n, true);
    }

    /// <summary>Shows the objects of the current level, and hides the objects of all other levels.</summary>
    public void CheckVisibility()
    {
        for (int i = 0; i < nodes.Count; i++) SetEnabled(i, false);
        SetEnabled(level, true);
    }

    public void SetEnabled(int level, bool enabled)
    {
        if ((uint)level >= (uint)nodes.Count) return;
        foreach (SceneObject? part in nodes[level].renderers)
            if (part != null) part!.SetActive(enabled);
    }

    protected override void OnCreate()
    {
        level = 0;
        CheckVisibility();
    }
}
