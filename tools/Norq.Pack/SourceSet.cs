using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;
using Engine;

namespace Norq.Pack;

/// <summary>Assets written by hand, which may refer to each other by address. Add all, then fill them.</summary>
public sealed class SourceSet
{
    readonly Dictionary<string, Object> _assets = [];
    readonly List<SourceFile> _files = [];

    /// <summary>An asset that was made by code.</summary>
    public void Add(string address, Object asset)
    {
        if (!_assets.TryAdd(address, asset)) throw new InvalidDataException($"\"{address}\" is there already.");
    }

    /// <summary>The asset, still without its fields.</summary>
    public Object Add(string address, string path)
    {
        try
        {
            var file = new SourceFile(path, this);
            _files.Add(file);
            Add(address, file.Asset);
            return file.Asset;
        }
        catch (Exception error) when (error is JsonException or InvalidOperationException or FormatException or ArgumentException or KeyNotFoundException)
        {
            throw new InvalidDataException($"{path}: {error.Message}", error);
        }
    }

    public void Fill()
    {
        foreach (SourceFile file in _files) file.Fill();
    }

    internal Object Find(string address) => _assets.TryGetValue(address, out Object? asset) ? asset : throw new FormatException($"there is no asset \"@{address}\"");
}
