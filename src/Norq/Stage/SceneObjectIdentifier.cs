using Engine;

namespace Norq;

/// <summary>An object that is found by a name of its own from everywhere.</summary>
[Stored]
public sealed partial class SceneObjectIdentifier : Engine.Behaviour
{
    public string value = "";

    public static SceneObject? Get(string identifier) => null;
}
