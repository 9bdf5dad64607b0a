using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>A ring of tiles around its object.</summary>
[Stored]
public sealed partial class TileCircle : Engine.Behaviour
{
    public float radius = 1;
    /// <summary>Approximate distance from one tile to the next, along the ring.</summary>
    public float perLen = 0.2f;
    public SceneObject? template;

    /// <summary>The tiles of the ring, followed by spare ones. Spare tiles are inactive until a larger ring needs them.</summary>
    [Stored] List<SceneObject> _tiles = [];

    public TileCircle SetRadius(float radius)
    {
        this.radius = radius;
        return this;
    }

    public TileCircle SetPerLen(float length)
    {
        perLen = length;
        return this;
    }

    /// <summary>Places the tiles. Has to be called after each change.</summary>
    public TileCircle Refresh()
    {
        const int most = 10_000;
        int count = template == null || !(radius > 0 && perLen > 0) ? 0 : (int)MathF.Min(MathF.Ceiling(radius * MathF.Tau / perLen), most);
        _tiles.RemoveAll(static tile => tile == null || tile.isDoomed); // scripts may have destroyed tiles
        while (_tiles.Count < count) _tiles.Add(Instantiate(template!, transform)!);
        for (int i = 0; i < _tiles.Count; i++)
        {
            _tiles[i].SetActive(i < count);
            if (i >= count) continue;
            float angle = i * MathF.Tau / count;
            var direction = new Vector3(MathF.Cos(angle), 0, MathF.Sin(angle));
            Quaternion rotation = Quaternion.LookRotation(direction) * template!.transform.rotation;
            _tiles[i].transform.SetPositionAndRotation(transform.position + direction * radius, rotation);
        }
        return this;
    }
}
