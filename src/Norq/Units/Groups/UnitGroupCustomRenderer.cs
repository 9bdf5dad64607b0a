using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an indicator over each living member of the groups it tracks. Without a template there are none.</summary>
[Stored]
public sealed partial class UnitGroupCustomRenderer : Indicators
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

    public PositionMode positionMode;
    public WarMaskFilter warMaskFilter;
    /// <summary>
    /// An indicator is made: its object, the radius and colour of the member, and whether this is the member's first one.
    /// </summary>
    [NotStored] public Action<SceneObject, float, Color, bool>? init;

    /// <summary>Members for whom <see cref="init"/> was called.</summary>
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

    private protected override void Begin(Entity entity, SceneObject body, float radius, Color color) =>
        init?.Invoke(body, radius, color, _firstTimes.Add(entity));

    private protected override Vector3 PlaceOf(Vector3 position, Vector3 point) =>
        positionMode == PositionMode.CANVAS ? point : base.PlaceOf(position, point);

    protected override void OnDestroy()
    {
        base.OnDestroy();
        init = null;
    }
}
