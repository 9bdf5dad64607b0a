using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>A closed ribbon that lies flat on the map. New points are drawn after its next update, or after <see cref="Flush"/>.</summary>
[Stored]
public sealed partial class TerrainLineRenderer : FlatMeshRenderer
{
    [Stored] bool useWorldSpace;
    [Stored] float width = 1;
    [Stored] Material? material;

    readonly List<Vector3> _data = [];
    bool _isDirty;

    /// <summary>Whether its points are in world space instead of the object's space.</summary>
    public bool UseWorldSpace { get => useWorldSpace; set => Change(ref useWorldSpace, value); }
    public float Width { get => width; set => Change(ref width, value); }

    public override Material? SharedMaterial
    {
        get => material;
        set
        {
            if (!ReferenceEquals(material, value)) base.SharedMaterial = material = value;
        }
    }

    public void SetDirty() => _isDirty = true;

    public void SetPoints(ReadOnlySpan<Vector3> points)
    {
        _data.Clear();
        AddPoints(points);
    }

    public void AddPoints(ReadOnlySpan<Vector3> points)
    {
        _data.AddRange(points);
        _isDirty = true;
    }

    public void RemoveAt(int index)
    {
        if ((uint)index >= (uint)_data.Count) return;
        _data.RemoveAt(index);
        _isDirty = true;
    }

    public void Clear()
    {
        _data.Clear();
        Mesh.Clear();
    }

    /// <summary>Applies changes immediately. With fewer than two different points the ribbon isn't changed.</summary>
    public void Flush()
    {
        if (!_isDirty || _data.Count == 0) return;
        _isDirty = false;
        FlatRibbon.Build(CollectionsMarshal.AsSpan(_data), width, useWorldSpace ? transform.worldToLocalMatrix : null, Mesh);
    }

    protected override void OnCreate()
    {
        base.OnCreate();
        base.SharedMaterial = material;
    }

    protected override void OnUpdate() => Flush();

    void Change<T>(ref T field, T value) where T : IEquatable<T>
    {
        if (field.Equals(value)) return;
        field = value;
        _isDirty = true;
    }
}
