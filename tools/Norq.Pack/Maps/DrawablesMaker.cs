using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Collects a map's drawables: meshes that are drawn without scene objects, so that there can be thousands.</summary>
public sealed class DrawablesMaker
{
    readonly List<TerrainRuntimeData.DrawableMesh> _meshes = [];
    readonly List<TerrainRuntimeData.DrawableTemplate> _templates = [];
    readonly List<TerrainRuntimeData.DrawableTemplateItem> _items = [];
    readonly List<Placed> _things = [];

    public int AddMesh(Mesh mesh, Material material, bool castsShadows)
    {
        ShadowCastingMode shadow = castsShadows ? ShadowCastingMode.On : ShadowCastingMode.Off;
        _meshes.Add(new TerrainRuntimeData.DrawableMesh { mesh = mesh, material = material, shadow = shadow });
        return _meshes.Count - 1;
    }

    /// <summary>
    /// Adds a template and returns its index. The template has a mesh for each level of detail that shows it, starting with the nearest.
    /// </summary>
    public int AddTemplate(params ReadOnlySpan<int> meshes)
    {
        int first = _templates.Count;
        foreach (int mesh in meshes)
        {
            _templates.Add(new TerrainRuntimeData.DrawableTemplate
            {
                ptr = _items.Count, len = 1, Lod = meshes.Length, HasCrossFade = true,
            });
            _items.Add(new TerrainRuntimeData.DrawableTemplateItem { scale = Vector3.one, Ptr = mesh });
        }
        return first;
    }

    /// <param name="turn">Rotation about the y axis in degrees.</param>
    public void Place(int template, Vector3 at, float turn = 0, float scale = 1)
    {
        Mesh mesh = _meshes[_items[_templates[template].ptr].Ptr].mesh!;
        _things.Add(Placed.Make(template, at, turn, scale, mesh.bounds, _templates[template].Lod));
    }

    public TerrainRuntimeData.TerrainDrawables Make(int levels)
    {
        var made = new TerrainRuntimeData.TerrainDrawables
        {
            meshes = [.. _meshes], templates = [.. _templates], templateItems = [.. _items],
        };
        made.meshExtras = Array.ConvertAll(made.meshes, static mesh => new TerrainRuntimeData.DrawableMeshData { aabb = mesh.mesh!.bounds });
        made.renderers = new TerrainRuntimeData.DrawableRenderer[made.meshes.Length];
        for (int i = 0; i < made.renderers.Length; i++)
            made.renderers[i] = new TerrainRuntimeData.DrawableRenderer { mesh = i, textureScaleOffset = new Vector4(1, 1, 0, 0) };
        (made.data, made.trees) = ChunkMaker.Make(_things, levels, NodeOf, inOneSquare: true);
        return made;

        static TerrainRuntimeData.DrawableNode NodeOf(int ptr, int len, int draws) => new() { ptr = ptr, len = len, renderers = draws };
    }
}
