using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Shows indicators over the visible living members of the tracked groups. Without a template, no indicators are shown.</summary>
[Stored]
public sealed partial class UnitGroupCustomRenderer : Indicators
{
    public enum PositionMode
    {
        SCENE, CANVAS,
    }

    /// <summary>Limits the indicators to members inside or outside the fog of war.</summary>
    public enum WarMaskFilter
    {
        NONE, INSIDE, OUTSIDE,
    }

    public PositionMode positionMode;
    public WarMaskFilter warMaskFilter;
    /// <summary>
    /// Called for each new indicator, with its object, the member's radius and colour, and whether it is the member's first indicator.
    /// </summary>
    [NotStored] public Action<SceneObject, float, Color, bool>? init;

    /// <summary>Members that <see cref="init"/> was called for.</summary>
    readonly HashSet<Entity> _firstTimes = [];

    private protected override void Show(Entity tracked)
    {
        if (!Framework.Get<UnitGroupSystem>().TryGetMembersData(tracked, out ReadOnlySpan<UnitGroupMemberData> members)) return;
        foreach (ref readonly UnitGroupMemberData member in members)
        {
            bool isWanted = warMaskFilter is not (WarMaskFilter.INSIDE or WarMaskFilter.OUTSIDE)
                || TerrainWarMaskProducer.IsVisible(member.translation) == (warMaskFilter == WarMaskFilter.OUTSIDE);
            if (isWanted) Show(member.id, member.translation, member.radius, member.color);
        }
    }

    private protected override void CallInit(Entity entity, SceneObject instance, float radius, Color color) =>
        init?.Invoke(instance, radius, color, _firstTimes.Add(entity));

    private protected override Vector3 GetIndicatorPosition(Vector3 position, Vector3 point) =>
        positionMode == PositionMode.CANVAS ? point : base.GetIndicatorPosition(position, point);

    protected override void OnDestroy()
    {
        base.OnDestroy();
        init = null;
    }
}
