using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Places of a scene that a cutscene speaks of.</summary>
[Stored]
public sealed partial class CutsceneData : Engine.Behaviour
{
    [Stored]
    public partial class StaticPoint
    {
        public string? name = "", hash = "";
        /// <summary>The rotation in degrees about each axis.</summary>
        public Vector3 position, rotation;
    }

    public string chunkKey = "";
    public CutsceneSO? cutsceneSO;
    public List<StaticPoint>? staticPoints = [];
}
