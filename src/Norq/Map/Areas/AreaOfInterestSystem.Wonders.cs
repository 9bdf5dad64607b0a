using System.Collections.Generic;
using Engine;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

// Finds the country or region at a position, and returns the properties of regions. A region is the area around a wonder.
public sealed partial class AreaOfInterestSystem
{
    Dictionary<int, WonderChunk> _wonderChunkDic = null!;
    Dictionary<int, int> _areaMarks = null!;

    /// <summary>
    /// The mark of regions whose wonders and towers are drawn on a separate layer while the camera is far away; 0 for none.
    /// Regions get their marks from <see cref="SetAreaMark"/>.
    /// </summary>
    public int FocusMark { get; set; }

    /// <summary>Returns the number of the country; 0 means none.</summary>
    public byte GetCountry(Vector2 position) => _data is null ? (byte)0 : _data.belongCountries.Search(position);
    /// <summary>Returns the region's id; 0 if there is no region at the position, -1 without a map.</summary>
    public int GetArea(Vector2 position) => _data is null ? -1 : _data.belongWonders.Search(position);

    public void SetAreaMark(int area, int mark) => _areaMarks[area] = mark;
    public bool TryGetAreaMark(int area, out int mark) => _areaMarks.TryGetValue(area, out mark);

    public AOIKey FindWonderAOIKey(Vector2 position) => _data is null ? default : GetWonderAOIKey(GetArea(position));
    public AOIKey GetWonderAOIKey(int id) =>
        _wonderChunkDic.TryGetValue(id, out WonderChunk? region) ? new AOIKey(id, region.type) : default;
    /// <summary>Returns -1 if there is no such region.</summary>
    public int GetWonderTowerClass(AOIKey key) => _wonderChunkDic.TryGetValue(key.id, out WonderChunk? region) ? region.towerClass : -1;
    public Rect GetWonderBounds(AOIKey key) => _wonderChunkDic.TryGetValue(key.id, out WonderChunk? region) ? region.bounds : default;

    /// <summary>Returns the neighbours of a region, each only once.</summary>
    public AOIKey[] GetWonderNeghborAOIKeys(AOIKey key)
    {
        if (!_wonderChunkDic.TryGetValue(key.id, out WonderChunk? region)) return [];
        List<AOIKey> neighbours = [];
        foreach (int id in region.neighbors)
        {
            var neighbour = new AOIKey(id, _wonderChunkDic[id].type);
            if (!neighbours.Contains(neighbour)) neighbours.Add(neighbour);
        }
        return [.. neighbours];
    }
}
