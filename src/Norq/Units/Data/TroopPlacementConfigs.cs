using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Formations that scripts look up by name.</summary>
[Stored]
public sealed partial class TroopPlacementConfigs : DataAsset, IStoredHooks
{
    public TroopPlacementConfig?[] configs = [];

    readonly Dictionary<string, TroopPlacementConfig> configDict = [];

    public TroopPlacementConfig? GetConfig(string key) => configDict.GetValueOrDefault(key);

    /// <summary>Indexes the formations by key. If several have the same key, the last one wins.</summary>
    void IStoredHooks.AfterLoad()
    {
        configDict.Clear();
        foreach (TroopPlacementConfig? config in configs)
            if (!string.IsNullOrEmpty(config?.key)) configDict[config.key] = config;
    }
}

[Stored]
public sealed partial class TroopPlacementConfig
{
    public string? key;
    public Vector3[]? positions = [];
}
