using Engine;
using Norq.Pack;
using Norq.Tests.Content;

namespace Norq.Tests.Arcade;

/// <summary>Written scenes on their way through the packing tool.</summary>
static class StoredGraph
{
    /// <summary>A copy of a template, as the game makes it from a loaded bundle.</summary>
    public static SceneObject Load(string source)
    {
        using TempFolder folder = new();
        folder.Write("content/package/config", "{}");
        folder.Write("content/assets/stage/Graph.json", source);
        Packer.Pack(folder["content"], folder["output"]);
        Bundle stage = Bundle.Load(ContentFolders.PathIn(folder["output/remote"], "Assets/stage"));
        return Engine.Object.Instantiate(stage.LoadAsset<SceneObject>("stage/Graph"))!;
    }
}
