using System.Collections.Generic;
using Engine;
using static Norq.TerrainRuntimeData;

namespace Norq.Pack;

/// <summary>Collects the templates that are placed on a map. Each placement becomes a scene object.</summary>
public sealed class SceneObjectsMaker
{
    readonly List<SceneObjectTemplate> _templates = [];
    readonly List<SceneObjectTemplateExtraData> _extras = [];
    readonly List<Placed> _things = [];

    /// <param name="name">Address of the template, which is loaded when it is needed.</param>
    /// <param name="box">The template's bounds.</param>
    /// <param name="levels">Number of levels of detail that show the template, counted from the nearest.</param>
    public int AddTemplate(string name, Bounds box, int levels) => Add(new SceneObjectTemplate { uuid = name }, box, levels);
    public int AddTemplate(SceneObject? template, Bounds box, int levels) =>
        Add(new SceneObjectTemplate { reference = template, uuid = "" }, box, levels);

    /// <param name="turn">Rotation about the y axis in degrees.</param>
    public void Place(int template, Vector3 at, float turn = 0, float scale = 1) =>
        _things.Add(Placed.Make(template, at, turn, scale, _extras[template].aabb, _extras[template].Lod));

    public TerrainSceneObjects Make(int levels)
    {
        var made = new TerrainSceneObjects { templates = [.. _templates], extras = [.. _extras] };
        (made.data, made.trees) = ChunkMaker.Make(_things, levels, static (ptr, len, _) => new SceneObjectNode { ptr = ptr, len = len });
        return made;
    }

    int Add(SceneObjectTemplate template, Bounds box, int levels)
    {
        _templates.Add(template);
        _extras.Add(new SceneObjectTemplateExtraData { aabb = box, Lod = levels });
        return _templates.Count - 1;
    }
}
