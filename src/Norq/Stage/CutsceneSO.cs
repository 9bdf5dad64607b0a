/*
 * Stores a cutscene as plain data: its scene type with a number, point hashes, chunk keys and
 * template names.
 */
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>A cutscene as it is written.</summary>
[Stored]
public sealed partial class CutsceneSO : DataAsset
{
    public enum SceneType
    {
        Undefined, Chunk, Pve, City,
    }

    public SceneType type;
    public int value;
    public List<string> hashPoints = [];
    public string[] chunkKeys = [], templateNames = [];
}
