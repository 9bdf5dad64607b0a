using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Shows an indicator over each tracked unit. While there is no template, indicators aren't updated.</summary>
[Stored]
public sealed partial class UnitCustomRenderer : Indicators
{
    const float STANDARD_RADIUS = 0.5f;

    /// <summary>Called for each new indicator, with its object, and the unit's radius and colour.</summary>
    [NotStored] public Action<SceneObject, float, Color>? init;

    protected override void OnLateUpdate()
    {
        if (indicator != null) base.OnLateUpdate();
    }

    private protected override void Show(Entity tracked)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[tracked];
        if (!unit.TryGet(out LocalTransform pose)) return;
        float radius = unit.TryGet(out SteeringAgent agent) ? agent.radius : STANDARD_RADIUS;
        Show(tracked, pose.Position, radius, unit.TryGet(out GPUAnimationColorPalette palette) ? palette.value : Color.white);
    }

    private protected override void CallInit(Entity entity, SceneObject instance, float radius, Color color) =>
        init?.Invoke(instance, radius, color);

    protected override void OnDestroy()
    {
        base.OnDestroy();
        init = null;
    }
}
