using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Sends aircraft along the spline beside it.</summary>
[Stored]
public sealed partial class TerrainAircraftGroup : Behaviour
{
    [Stored]
    public partial class Aircraft
    {
        public UnitData? unitData;
        /// <summary>From the least to the most.</summary>
        public Vector2 speed;
        public Vector2Int count;
        /// <summary>Seconds of rest after each run.</summary>
        public Vector2 spawneCD;
    }

    public bool viewRoadRadius, playOnAwake = true;
    public TerrainAircraftUnit.MoveMode moveMode;
    public float roadRadius = 0.5f;
    public List<Aircraft> aircrafts = [];

    public void PlayWithLine(Vector3 start, Vector3 end) { }
}
