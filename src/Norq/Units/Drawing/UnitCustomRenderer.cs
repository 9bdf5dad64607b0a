using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an indicator over each unit it tracks.</summary>
[Stored]
public sealed partial class UnitCustomRenderer : Component
{
    /// <summary>The template.</summary>
    public SceneObject? indicator;
    /// <summary>What indicators hang below; this object when there is none.</summary>
    public Transform? root;
    public Vector3 offset = new(0, 0.025f, 0);
    /// <summary>An indicator is made: its object, the radius and colour of the unit.</summary>
    [NotStored] public Action<SceneObject, float, Color>? init;
    [NotStored] public Action<SceneObject>? dispose;

    public void Track(Entity entity, bool enabled) { }
}
