using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an indicator over each unit it tracks. Without a template they neither come nor go.</summary>
[Stored]
public sealed partial class UnitCustomRenderer : Indicators
{
    const float STANDARD_RADIUS = 0.5f;

    /// <summary>An indicator is made: its object, the radius and colour of the unit.</summary>
    [NotStored] public Action<SceneObject, float, Color>? init;

    protected override void OnLateUpdate()
    {
        if (indicator != null) base.OnLateUpdate();
    }

    private protected override void Show(Entity tracked)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[tracked];
        if (!unit.TryGet(out LocalTransform place)) return;
        float radius = unit.TryGet(out SteeringAgent agent) ? agent.radius : STANDARD_RADIUS;
        Show(tracked, place.Position, radius, unit.TryGet(out GPUAnimationColorPalette palette) ? palette.value : Color.white);
    }

    private protected override void Begin(Entity entity, SceneObject body, float radius, Color color) => init?.Invoke(body, radius, color);

    protected override void OnDestroy()
    {
        base.OnDestroy();
        init = null;
    }
}
