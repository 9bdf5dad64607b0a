using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    /// <summary>The most renderers that one template may consist of, so that a small file can't fill the memory.</summary>
    const int MAX_PARTS = 65536;

    void IStoredHooks.Prepare()
    {
        var check = new MapCheck(name);
        check.Size(size);
        if (surface is not null)
        {
            check.Tree("the kinds of ground", surface.nodes);
            check.Tree("the heights of the ground", surface.altitudes);
        }
        if (specialSurface is not null) check.Tree("the special surfaces", specialSurface.nodes);
        if (navs is not null)
        {
            check.Tree("the heights for walking", navs.altitudes);
            Check(check, navs.nodes);
        }
        if (sceneObjects is not null) Check(check, sceneObjects);
        Check(check, "drawables", drawables);
        Check(check, "terraces", terraces);
        Check(check, "ground meshes", surfaceGround);
    }

    static void Check(MapCheck check, NavMesh? grid)
    {
        if (grid is null) return;
        Vector2Int size = grid.dimensions;
        bool isComplete = size.x >= 0 && size.y >= 0 && (long)size.x * size.y <= int.MaxValue && grid.data.Length == NavMesh.BytesFor(size);
        if (!isComplete || grid.data.Length > 0 && !(grid.cell > 0 && float.IsFinite(grid.cell)))
            check.Fail($"its navigation grid of {size.x} x {size.y} cells, each {grid.cell} wide, has {grid.data.Length} bytes");
    }

    static void Check(MapCheck check, TerrainSceneObjects objects)
    {
        const string what = "placed objects";
        if (objects.extras.Length != objects.templates.Length)
            check.Fail($"{objects.templates.Length} templates of {what} have {objects.extras.Length} bounds");
        var templates = new bool[objects.templates.Length];
        Array.Fill(templates, true);
        HashSet<int> known = [];
        foreach (ref readonly var tree in objects.trees.AsSpan())
        {
            check.Tree(what, tree);
            foreach (SceneObjectNode chunk in tree.userdata ?? [])
                check.Records(what, objects.data, chunk.ptr, chunk.len, templates, known);
        }
    }

    static void Check(MapCheck check, string what, TerrainDrawables? drawables)
    {
        if (drawables?.data is not { } data) return;
        bool[] templates = CheckTemplates(check, what, drawables, out int mostParts);
        HashSet<int> known = [];
        foreach (ref readonly var tree in drawables.trees.AsSpan())
        {
            check.Tree(what, tree);
            long draws = 0;
            foreach (DrawableNode chunk in tree.userdata ?? [])
            {
                check.Records(what, data, chunk.ptr, chunk.len, templates, known);
                // While a drawable fades from one variant to another, both are drawn, and the chunk's number of renderers may include both.
                if (chunk.renderers < 0 || chunk.renderers > 2L * chunk.len * mostParts)
                    check.Fail($"{what}: {chunk.len} records with at most {mostParts} parts can't make {chunk.renderers} draws");
                draws += chunk.renderers;
            }
            // During a fade, the number of draws doubles, and must still fit into an int.
            if (draws > int.MaxValue / 2) check.Fail($"{what} make {draws} draws, which are too many");
        }
    }

    /// <summary>
    /// Returns for each template whether it may be placed on the map. It may not if some of its levels of detail are missing.
    /// </summary>
    /// <param name="mostParts">An upper limit for the number of renderers that a template needs at any level of detail.</param>
    static bool[] CheckTemplates(MapCheck check, string what, TerrainDrawables drawables, out int mostParts)
    {
        if (drawables.meshExtras.Length != drawables.meshes.Length)
            check.Fail($"{drawables.meshes.Length} meshes of {what} have {drawables.meshExtras.Length} bounds");
        DrawableTemplate[] templates = drawables.templates;
        var isComplete = new bool[templates.Length];
        for (int i = 0; i < drawables.renderers.Length; i++)
            if ((uint)drawables.renderers[i].mesh >= (uint)drawables.meshes.Length)
                check.Fail($"{what}: renderer {i} refers to mesh {drawables.renderers[i].mesh} of {drawables.meshes.Length}");
        for (int i = 0; i < templates.Length; i++)
        {
            ref DrawableTemplate template = ref templates[i];
            if (template.ptr < 0 || template.len < 0 || (long)template.ptr + template.len > drawables.templateItems.Length)
                check.Fail($"{what}: template {i} has {template.len} parts from {template.ptr} on, of {drawables.templateItems.Length}");
            ReadOnlySpan<DrawableTemplate> variants = VariantsOf(templates, i);
            isComplete[i] = template.IsNested || variants.Length == template.Lod;
            foreach (ref readonly DrawableTemplate variant in variants) isComplete[i] &= template.IsNested || !variant.IsNested;
            int limit = template.IsNested ? templates.Length : drawables.renderers.Length;
            foreach (DrawableTemplateItem item in drawables.templateItems.AsSpan(template.ptr, template.len))
                if ((uint)item.Ptr >= (uint)limit) check.Fail($"{what}: template {i} refers to part {item.Ptr} of {limit}");
        }

        var parts = new int[templates.Length];
        mostParts = 0;
        for (int i = 0; i < templates.Length; i++)
            mostParts = Math.Max(mostParts, CountParts(check, what, drawables, i, isComplete, parts, depth: 0));
        return isComplete;
    }

    /// <summary>Returns an upper limit for the number of renderers that a template needs at a level of detail.</summary>
    /// <param name="parts">The numbers for all templates: 0 if not counted yet, -1 while being counted.</param>
    static int CountParts(MapCheck check, string what, TerrainDrawables drawables, int index, bool[] isComplete, int[] parts, int depth)
    {
        if (parts[index] > 0) return parts[index];
        if (parts[index] < 0 || depth > 64) check.Fail($"{what}: template {index} contains itself");
        parts[index] = -1;
        DrawableTemplate template = drawables.templates[index];
        long count = 0;
        if (template.IsNested)
        {
            foreach (DrawableTemplateItem item in drawables.templateItems.AsSpan(template.ptr, template.len))
            {
                if (!isComplete[item.Ptr]) check.Fail($"{what}: template {item.Ptr} of {parts.Length} lacks variants");
                count += CountParts(check, what, drawables, item.Ptr, isComplete, parts, depth + 1);
            }
        }
        else
            foreach (ref readonly DrawableTemplate variant in VariantsOf(drawables.templates, index)) count = Math.Max(count, variant.len);
        if (count > MAX_PARTS) check.Fail($"{what}: template {index} has more than {MAX_PARTS} parts");
        return parts[index] = Math.Max((int)count, 1);
    }

    /// <summary>
    /// Returns an object's templates for all its levels of detail, given the index of the first one. Some may be missing in invalid data.
    /// </summary>
    static ReadOnlySpan<DrawableTemplate> VariantsOf(DrawableTemplate[] templates, int index) =>
        templates.AsSpan(index, Math.Min(templates[index].Lod, templates.Length - index));
}
