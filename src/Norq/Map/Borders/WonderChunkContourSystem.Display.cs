/*
 * Turns the contours and areas of a WonderContours result into pooled renderers, and fades them in
 * and out over time. MakeTemplates must run first, because Show allocates renderers from the
 * templates. Show only decides what should be visible and stores marks; Fade then moves opacity
 * and width towards their targets, draws each instance, and returns faded ones to the pool. The
 * two instance dictionaries therefore also hold things that are no longer in the latest result.
 * ReleaseLines empties them and destroys the templates, so MakeTemplates is needed again before
 * new instances can be made.
 */
using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

// Draws lines around groups of regions, and fills the areas of regions.
public sealed partial class WonderChunkContourSystem
{
    /// <summary>Change per second of the lines' width, and of the opacity while fading.</summary>
    const float WIDTH_SPEED = 1.5f, FADE_SPEED = 2;

    sealed class ContourInstance
    {
        /// <summary>Ids of the group's regions.</summary>
        public required int[] Members { get; init; }
        /// <summary>
        /// Key into _colors. Show overwrites it on existing instances too, so a new mark recolours
        /// the contour without new lines.
        /// </summary>
        public int mark;
        public bool isActive;
        public readonly List<TerrainLineRenderer> lines = [];
        public readonly List<LineRenderer> innerLines = [];
        /// <summary>Opacity, from 0 to 1. Contours that fade out are removed at 0.</summary>
        public float ratio;
        /// <summary>
        /// Show saves the old visibility in wasVisible before it resets isVisible, to tell contours
        /// that vanish now from those that were already fading out.
        /// </summary>
        public bool isVisible = true, wasVisible;
        /// <summary>
        /// The values in the last Draw, which let it skip inner lines whose opacity and width are
        /// unchanged.
        /// </summary>
        public (float ratio, float width) lastDrawn;
    }

    sealed class AreaInstance
    {
        public required TerrainAreaRenderer Renderer { get; init; }
        public int mark;
        public float ratio;
        public bool isVisible = true;
    }

    readonly Dictionary<WonderContours.Contour, ContourInstance> _contourInstances = [];
    /// <summary>The filled areas of regions, by the region's id.</summary>
    readonly Dictionary<int, AreaInstance> _areaInstances = [];
    /// <summary>
    /// Scratch sets for Show: the regions in the new contours, and those in the contours visible
    /// until now.
    /// </summary>
    readonly HashSet<int> _members = [], _lastMembers = [];
    SceneObject? _lineTemplate, _innerLineTemplate, _areaTemplate;
    WonderChunkContour? _contour;
    /// <summary>
    /// Current line width, shared by all contours. It starts at 0, so the first lines also grow in
    /// width.
    /// </summary>
    float _curWidth;

    void MakeTemplates()
    {
        _lineTemplate = Make("Contour", typeof(TerrainLineRenderer));
        _innerLineTemplate = Make("Inner line", typeof(LineRenderer));
        _innerLineTemplate.GetComponent<LineRenderer>()!.textureMode = LineTextureMode.Tile;
        _areaTemplate = Make("Area", typeof(TerrainAreaRenderer));

        static SceneObject Make(string name, Type component)
        {
            var template = new SceneObject(name, component);
            template.transform.SetParent(Framework.DefaultTransform);
            // The templates stay inactive so that they aren't drawn themselves. Draw switches each
            // copy on or off, depending on whether it has a material.
            template.SetActive(false);
            return template;
        }
    }

    void ReleaseLines()
    {
        // Instances go back to the pool before their templates are revoked and destroyed below.
        foreach (ContourInstance contour in _contourInstances.Values) Free(contour);
        foreach (AreaInstance area in _areaInstances.Values) SceneObjectPool.Release(area.Renderer.sceneObject);
        _contourInstances.Clear();
        _areaInstances.Clear();
        foreach (SceneObject? template in (SceneObject?[])[_lineTemplate, _innerLineTemplate, _areaTemplate])
        {
            if (template == null) continue;
            if (SceneObjectPool.Instance != null) SceneObjectPool.Revoke(template);
            Engine.Object.Destroy(template);
        }
        _lineTemplate = null;
        _innerLineTemplate = null;
        _areaTemplate = null;
    }

    /// <summary>
    /// Updates which contours are visible. If new contours replace old ones, they are swapped immediately, without fading.
    /// </summary>
    void Show(WonderContours results)
    {
        // Example: regions 1 and 2 have a visible contour, and the new result groups 1, 2 and 3.
        // The new contour overlaps _lastMembers, so it starts at opacity 1; the old one overlaps
        // _members, so it drops to 0 and the next Fade frees it. With ordinary fading, the border
        // would dim during the change.
        _members.Clear();
        foreach (WonderContours.Contour contour in results.Contours) Add(_members, contour.Members);
        _lastMembers.Clear();
        foreach (ContourInstance instance in _contourInstances.Values)
        {
            if (instance.isVisible) Add(_lastMembers, instance.Members);
            instance.wasVisible = instance.isVisible;
            instance.isVisible = false;
        }
        foreach (WonderContours.Contour contour in results.Contours)
        {
            // A contour that is still fading out is found here as well, and continues from its
            // current opacity. Its points aren't set again.
            if (!_contourInstances.TryGetValue(contour, out ContourInstance? instance))
                _contourInstances.Add(contour, instance = Make(contour, _lastMembers.Overlaps(contour.Members)));
            instance.isVisible = true;
            instance.mark = contour.Mark;
            instance.isActive = contour.IsActive;
        }
        // Must come after the loop above, which marks the surviving contours as visible again. New
        // instances have wasVisible false and so keep their starting opacity.
        foreach (ContourInstance instance in _contourInstances.Values)
            if (instance.wasVisible && !instance.isVisible && _members.Overlaps(instance.Members)) instance.ratio = 0;

        // Areas need no swap: they are keyed by region, so a region keeps its area when groups
        // change. The triangles are set only when the area is made.
        foreach (AreaInstance area in _areaInstances.Values) area.isVisible = false;
        foreach (WonderContours.Area source in results.Areas)
        {
            if (!_areaInstances.TryGetValue(source.Id, out AreaInstance? area)) _areaInstances.Add(source.Id, area = Make(source));
            area.isVisible = true;
            area.mark = source.Mark;
        }

        static void Add(HashSet<int> all, int[] members)
        {
            foreach (int id in members) all.Add(id);
        }
    }

    ContourInstance Make(WonderContours.Contour source, bool replaces)
    {
        var instance = new ContourInstance { Members = source.Members, ratio = replaces ? 1 : 0 };
        foreach (Vector3[] points in source.Outlines)
        {
            var line = SceneObjectPool.Alloc(_lineTemplate!, Framework.DefaultTransform).GetComponent<TerrainLineRenderer>()!;
            line.SetPoints(points);
            instance.lines.Add(line);
        }
        foreach (Vector3[] points in source.Inners)
        {
            var line = SceneObjectPool.Alloc(_innerLineTemplate!, Framework.DefaultTransform).GetComponent<LineRenderer>()!;
            line.positionCount = points.Length;
            line.SetPositions(points);
            instance.innerLines.Add(line);
        }
        return instance;
    }

    AreaInstance Make(WonderContours.Area source)
    {
        var renderer = SceneObjectPool.Alloc(_areaTemplate!, Framework.DefaultTransform).GetComponent<TerrainAreaRenderer>()!;
        renderer.SetTriangles(source.Vertices, source.Triangles);
        return new AreaInstance { Renderer = renderer };
    }

    /// <summary>
    /// Moves everything on by one frame's time. _contour must be set, even when there is nothing to
    /// draw.
    /// </summary>
    void Fade(in AdaptiveQuality.DetailsLevelSettings settings)
    {
        // Lines are twice as wide from the CANVAS level on. With a width of 1, the change to 2
        // takes 2/3 of a second; Min and Max stop it from overshooting.
        float step = World.DeltaTime * WIDTH_SPEED, target = _camera.Lod < DetailsLevel.CANVAS ? _contour!.width : _contour!.width * 2;
        _curWidth = _curWidth < target ? MathF.Min(_curWidth + step, target) : MathF.Max(_curWidth - step, target);
        foreach ((WonderContours.Contour contour, ContourInstance instance) in _contourInstances)
        {
            instance.ratio = Next(instance.ratio, instance.isVisible);
            // A visible contour is kept even at opacity 0, for example when no time has passed
            // since it was made. Removing entries during the loop is allowed: Dictionary.Remove
            // doesn't invalidate the enumerator.
            if (instance.ratio > 0 || instance.isVisible) Draw(instance, settings.wonderChunkAreaInnerLine);
            else
            {
                Free(instance);
                _contourInstances.Remove(contour);
            }
        }
        foreach ((int region, AreaInstance area) in _areaInstances)
        {
            area.ratio = Next(area.ratio, area.isVisible);
            if (area.ratio > 0 || area.isVisible) Draw(area, settings.wonderChunkArea);
            else
            {
                SceneObjectPool.Release(area.Renderer.sceneObject);
                _areaInstances.Remove(region);
            }
        }
    }

    /// <summary>
    /// A full fade takes half a second: after 0.25 seconds, a new contour has risen from 0 to 0.5.
    /// </summary>
    float Next(float ratio, bool isVisible) => Math.Clamp(ratio + (isVisible ? FADE_SPEED : -FADE_SPEED) * World.DeltaTime, 0, 1);

    void Draw(ContourInstance instance, bool showsInnerLines)
    {
        bool hasColor = _colors.TryGetValue(instance.mark, out int color);
        // A mark without a colour gets the default material and no inner lines. Mark 0, if it has
        // a colour, is drawn as if active.
        Material? line = hasColor ? _contour!.GetLineMaterial(color, instance.isActive || instance.mark == 0) : _contour!.defaultMaterial;
        Material? inner = hasColor && showsInnerLines ? _contour.GetInnerLineMaterial() : null;
        bool hasChanged = instance.lastDrawn != (instance.ratio, _curWidth);
        instance.lastDrawn = (instance.ratio, _curWidth);
        foreach (TerrainLineRenderer outline in instance.lines)
        {
            outline.sceneObject.SetActive(line != null);
            outline.SharedMaterial = line;
            outline.SetColor(new Color(1, 1, 1, instance.ratio));
            outline.Width = _curWidth;
            outline.Flush();
        }
        foreach (LineRenderer thin in instance.innerLines)
        {
            thin.sceneObject.SetActive(inner != null);
            thin.sharedMaterial = inner;
            // The material is set before this check, because a mark or the detail settings can
            // change while opacity and width stay the same.
            if (!hasChanged) continue;
            thin.SetColor(new Color(1, 1, 1, instance.ratio));
            thin.startWidth = thin.endWidth = _curWidth;
        }
    }

    void Draw(AreaInstance area, bool showsAreas)
    {
        // Unlike contours, areas have no default material: without a colour for the mark, or with
        // areas turned off in the settings, the object is hidden but still fades and keeps its
        // place.
        Material? material = showsAreas && _colors.TryGetValue(area.mark, out int color) ? _contour!.GetAreaMaterial(color) : null;
        area.Renderer.sceneObject.SetActive(material != null);
        area.Renderer.SharedMaterial = material;
        area.Renderer.SetColor(new Color(1, 1, 1, area.ratio));
    }

    /// <summary>
    /// Only returns the renderers to the pool. The caller must also remove the instance from
    /// _contourInstances, or it would be drawn with released lines.
    /// </summary>
    static void Free(ContourInstance instance)
    {
        foreach (TerrainLineRenderer line in instance.lines) SceneObjectPool.Release(line.sceneObject);
        foreach (LineRenderer line in instance.innerLines) SceneObjectPool.Release(line.sceneObject);
    }
}
