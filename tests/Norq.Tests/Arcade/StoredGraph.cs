using Engine;
using Norq.Pack;
using Norq.Tests.Content;

namespace Norq.Tests.Arcade;

/// <summary>Loads scene objects from JSON through the packing tool.</summary>
static class StoredGraph
{
    /// <summary>Returns a copy of a template from a loaded bundle, as in the game.</summary>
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
