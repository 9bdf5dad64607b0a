using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an indicator over each member of the groups it tracks.</summary>
[Stored]
public sealed partial class UnitGroupCustomRenderer : Component
{
    public enum PositionMode
    {
        SCENE, CANVAS,
    }

    /// <summary>By the fog: inside it, or outside.</summary>
    public enum WarMaskFilter
    {
        NONE, INSIDE, OUTSIDE,
    }

    /// <summary>The template.</summary>
    public SceneObject? indicator;
    /// <summary>What indicators hang below; this object when there is none.</summary>
    public Transform? root;
    public Vector3 offset = new(0, 0.025f, 0);
    public PositionMode positionMode;
    public WarMaskFilter warMaskFilter;
    /// <summary>An indicator is made: its object, the radius and colour of the member, and whether this is the member's first one.</summary>
    [NotStored] public Action<SceneObject, float, Color, bool>? init;
    [NotStored] public Action<SceneObject>? dispose;

    public void Track(Entity leader, bool enabled) { }
}
