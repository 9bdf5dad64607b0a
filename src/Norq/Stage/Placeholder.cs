using Engine;

namespace Norq;

/// <summary>Keeps a place for something that the game puts there.</summary>
[Stored]
public sealed partial class Placeholder : Component
{
    [Stored]
    public partial struct Label
    {
        public string name;
        public int value;
    }

    public Label label;

    public static SceneObject? Find(Transform root, string name, int value) => null;
    public static void HideAll(Transform root, string name) { }
}
