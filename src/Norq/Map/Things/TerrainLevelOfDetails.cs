using System.Collections.Generic;
using Engine;

namespace Norq.TerrainEditor;

/// <summary>Shows other objects from near than from far: those of one node at a time.</summary>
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
    /// <summary>The one that is shown, -1 until the object is first active.</summary>
    public int level = -1;
    /// <summary>By <see cref="DetailsLevel"/>.</summary>
    public List<Node> nodes = [];
    [Stored] bool hasCrossFade;

    public bool HasCrossFade => hasCrossFade;

    /// <summary>Back to what is seen from near.</summary>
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

    /// <summary>Hides all levels but this one.</summary>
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
