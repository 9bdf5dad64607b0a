using Engine;

namespace Norq;

/// <summary>The ground of a town on which buildings can be placed.</summary>
[Stored]
public sealed partial class TerrainConstructableBlockData : DataAsset
{
    /// <summary>Names of layers.</summary>
    public const string PLOTMASK = "CityPlot", CITY_BUILDING_LAYER_MASK = "CityBuilding";
    public const float CELL_SIZE = 0.25f;
    public const int MAX_DIMENSIONS = 128;

    [Stored]
    public partial struct Plot
    {
        public Vector2Int pos;
        public float altitude;
    }

    [Stored]
    public sealed partial class Block
    {
        public int plot;
        public float blockAltitude;
        public Vector2Int translation;
        /// <summary>The block's cells.</summary>
        public Vector2Int[] items = [];
        public Plot[] altitudes = [];
    }

    /// <summary>In cells.</summary>
    public Vector2Int size, translation;
    public Block[] blocks = [];
}
