using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Fits the picture of a hit or of a muzzle to its shot, once, as soon as it is there. One that is made anew later stays as its author left it.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectCorrectSystem : GameSystem
{
    public struct UnitHitEffect : IComponent, IEnableable
    {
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
        _hits = World.Query().All<LocalTransform, UnitHitEffect>().Absent<Parent>().Build();
        _sources = World.Query().All<LocalTransform, UnitAtkSourceEffect>().Absent<Parent>().Build();
    }

    /// <summary>Pictures that aren't there yet hold up nobody.</summary>
    protected override void OnUpdate()
    {
        foreach (Chunk chunk in _hits)
            foreach (int i in chunk)
            {
                if (!TryGetView(chunk.Entities[i], out UnitEffectHit view)) continue;
                Vector3 place = chunk.Read<LocalTransform>()[i].Position;
                UnitHitEffect hit = chunk.Read<UnitHitEffect>()[i];
                view.RefreshAtPlaneObejct(Framework.Terrain.GetAltitude(place.xz()), place.y);
                view.RefreshLookSourceObject(hit.sourcePos);
                view.RefreshShieldScale(hit.shieldScale);
                chunk.SetEnabled<UnitHitEffect>(i, false);
            }
        foreach (Chunk chunk in _sources)
            foreach (int i in chunk)
            {
                if (!TryGetView(chunk.Entities[i], out UnitEffectAtkSource view)) continue;
                view.RefreshAtPlaneObejct(Framework.Terrain.GetAltitude(chunk.Read<LocalTransform>()[i].Position.xz()));
                chunk.SetEnabled<UnitAtkSourceEffect>(i, false);
            }
    }

    bool TryGetView<T>(Entity fx, out T view) where T : Component
    {
        view = (EffectSystem.TryGetInstanceSceneObject(World, fx, out SceneObject? picture) ? picture.GetComponent<T>() : null)!;
        return view is not null;
    }
}
