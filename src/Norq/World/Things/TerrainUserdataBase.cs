using Engine;

namespace Norq.TerrainEditor;

/// <summary>Marks a thing of the map that scripts take in hand.</summary>
[Stored]
public partial class TerrainUserdataBase : Engine.Behaviour
{
    public struct UnitInfo
    {
        public SceneObject? go;
        public string? unitDataPath;
        public float attackTime;
    }

    public uint id;
}
