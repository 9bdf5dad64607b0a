/*
 * Corrects hit and muzzle effects once their scene objects exist. The static methods queue a
 * marker component on the effect's entity through a command buffer. OnUpdate finds marked
 * entities, fetches their UnitEffectHit or UnitEffectAtkSource, disables the marker so that the
 * correction runs once, and passes on the terrain altitude below the effect.
 */
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Adjusts the scene objects of new hit and muzzle effects, for example by placing dust on the ground.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectCorrectSystem : GameSystem
{
    public struct UnitHitEffect : IComponent, IEnableable
    {
        /// <summary>
        /// World position the shot came from; sparks are turned to face away from it.
        /// </summary>
        public Vector3 sourcePos;
        public float shieldScale;
    }

    public struct UnitAtkSourceEffect : IComponent, IEnableable;

    Query _hits = null!, _sources = null!;

    public static void WithHitCorrection(CommandBuffer commands, Entity fx, Vector3 sourcePos, float shieldScale) =>
        commands.Add(fx, new UnitHitEffect { sourcePos = sourcePos, shieldScale = shieldScale });

    public static void WithAtkSourceCorrection(CommandBuffer commands, Entity fx) => commands.Add<UnitAtkSourceEffect>(fx);

    protected override void OnCreate()
    {
        // Without a parent, LocalTransform holds a world position, which the terrain lookup needs.
        _hits = World.Query().All<LocalTransform, UnitHitEffect>().Absent<Parent>().Build();
        _sources = World.Query().All<LocalTransform, UnitAtkSourceEffect>().Absent<Parent>().Build();
    }

    /// <summary>Effects without a scene object are skipped until they have one.</summary>
    protected override void OnUpdate()
    {
        foreach (Entity fx in _hits.OneByOne())
        {
            if (!TryGetView(fx, out UnitEffectHit view)) continue;
            // Disabled only after the view is found, so that a waiting effect is tried again next
            // update.
            World.SetEnabled<UnitHitEffect>(fx, false);
            Vector3 position = World.Get<LocalTransform>(fx).Position;
            UnitHitEffect hit = World.Get<UnitHitEffect>(fx);
            // The hit's own height decides whether dust appears: too far above the ground, none is
            // laid.
            view.RefreshAtPlaneObejct(Framework.Terrain.GetAltitude(position.xz()), position.y);
            view.RefreshLookSourceObject(hit.sourcePos);
            view.RefreshShieldScale(hit.shieldScale);
        }
        foreach (Entity fx in _sources.OneByOne())
        {
            if (!TryGetView(fx, out UnitEffectAtkSource view)) continue;
            World.SetEnabled<UnitAtkSourceEffect>(fx, false);
            view.RefreshAtPlaneObejct(Framework.Terrain.GetAltitude(World.Get<LocalTransform>(fx).Position.xz()));
        }
    }

    bool TryGetView<T>(Entity fx, out T view) where T : Component
    {
        // Null despite its type when the method returns false.
        view = (EffectSystem.TryGetInstanceSceneObject(World, fx, out SceneObject? instance) ? instance.GetComponent<T>() : null)!;
        return view is not null;
    }
}
