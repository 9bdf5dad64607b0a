using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Holds a cutscene's named positions in the scene, for example the destinations of units.</summary>
[Stored]
public sealed partial class CutsceneData : Engine.Behaviour
{
    [Stored]
    public partial class StaticPoint
    {
        public string? name = "", hash = "";
        /// <summary>Position, and rotation in degrees about each axis.</summary>
        public Vector3 position, rotation;
    }

    public string chunkKey = "";
    public CutsceneSO? cutsceneSO;
    public List<StaticPoint>? staticPoints = [];
}
