using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Moves townspeople for scripts: along a path, in a vertical hop, around a point, or through the air.</summary>
[InGroup<UnitSystemGroup>]
public sealed partial class CivilianUnitSystem : GameSystem
{
    /// <summary>Creates a unit, which stands until it gets an order.</summary>
    public Entity Create(Transform trans, UnitData data, Color color, byte priority = 0) =>
        new UnitBuilder(World, ArchetypeContext.Get<CivilianUnit.Archetype>(World), data, 1)
            .InitializeSteeringBehaviour(collisionAvoidance: false).InitializeRenderer(color, drawBehind: false)
            .SetCustomSpeed(data.maxSpeed).SetCustomRadius(data.Radius).InitializePriority(priority)
            .Build(new LocalTransform(trans.position, trans.rotation, data.scale), "CivilianUnit");

    public void Remove(Entity e)
    {
        if (World.Exists(e)) World.Destroy(e);
    }

    public void March(Entity e, Vector3 destination) =>
        Start(e, RequestPath(e, destination), new CivilianUnit.SimpleMarch { destination = destination });

    /// <summary>Sends the unit up, straight across, and down again.</summary>
    /// <param name="altitude">About twice the height to which the unit rises.</param>
    public void MarchVertical(Entity e, Vector3 destination, float altitude) =>
        Start(e, RequestPath(e, destination), new CivilianUnit.VerticalMarch
        {
            destination = destination, clearance = float.IsFinite(altitude) ? altitude : 0,
        });

    /// <summary>Moves the unit around the anchor, and keeps it facing the anchor.</summary>
    public void MarchPolar(Entity e, Vector3 destination, Vector3 anchor, float duration) =>
        Start(e, Entity.Null, new CivilianUnit.PolarMarch { anchor = anchor, destination = destination, duration = duration });

    public void Fly(Entity e, Transform destination)
    {
        LocalTransform from = World.Get<LocalTransform>(e);
        SteeringAgent agent = World.Get<SteeringAgent>(e);
        Entity order = Order.Create<CivilianUnit.FlyPath, CivilianUnit.FlyCorner>(World, e, new CivilianUnit.FlyPath
        {
            destination = destination.position, desRotation = destination.rotation, source = from.Position, sourceRotation = from.Rotation,
            speed = agent.speed, turnSpeed = agent.turnspeed,
        });
        Start(e, order, default(CivilianUnit.FlyMarch));
    }

    /// <summary>Whether the unit has finished its last order.</summary>
    public bool IsMarchDone(Entity e) => World.TryGet(e, out CivilianUnit unit) && unit.MarchDone;

    /// <summary>Cancels the unit's order, and moves the unit to the transform immediately. Does nothing without terrain.</summary>
    public void SetPosForcedly(Entity e, Transform? trans)
    {
        if (!World.HasSingleton<TerrainAltitude>()) return;
        Vector3 position = trans!.position;
        World.SetEnabled<CivilianUnit.PolarMarch>(e, false);
        World.SetEnabled<CivilianUnit.VerticalMarch>(e, false);
        World.SetEnabled<CivilianUnit.SimpleMarch>(e, false);
        World.Set(e, default(CivilianUnit));
        World.Set(e, default(LastOrder));
        World.Get<Altitude>(e).offset = position.y - World.Singleton<TerrainAltitude>().SampleAltitude(position.xz());
        ref LocalTransform transform = ref World.Get<LocalTransform>(e);
        transform.Rotation = trans.rotation;
        transform.Position = position;
        World.Get<LocalToWorld>(e).Value = transform.ToMatrix();
    }

    /// <summary>Returns the duration in seconds, or -1 if there is no such unit or animation.</summary>
    public float PlayAnimation(Entity e, UnitData.Animation animation, UnitData.AnimationMode mode = default)
    {
        if (!World.TryGet(e, out Unit unit)) return -1;
        UnitAnimatorBlob.ClipInfo clip = unit.animation.Value.ClipOf(animation);
        if (clip.Len < 1) return -1;
        World.Get<Unit.StateMachine>(e).Animate(ref World.Get<Unit.Animator>(e), animation, mode);
        return clip.duration;
    }

    /// <param name="from">Opacity at the start, from 0 to 1.</param>
    public void Fade(Entity e, float from, float to, float duration) =>
        World.Set(e, new CivilianUnit.FadeTo { from = from, to = to, duration = duration });

    /// <summary>Sets the position that the unit faces while it rests; zero for none.</summary>
    public void SetLookAtTarget(Entity e, Vector3 target) => World.Set(e, new CivilianUnit.LookAtPos { value = target });
    public void LookAtPos(Entity e, Vector3 target) => SetLookAtTarget(e, target);

    Entity RequestPath(Entity e, Vector3 destination)
    {
        Vector2 from = World.Get<LocalTransform>(e).Position.xz();
        NavPath path = NavPath.Create(from, destination.xz(), fallback: false, straighten: true);
        return Order.Create<NavPath, NavPathCorner>(World, e, path);
    }

    void Start<T>(Entity e, Entity order, in T march) where T : unmanaged, IComponent, IEnableable
    {
        World.Set(e, default(CivilianUnit));
        World.Set(e, new LastOrder { value = order });
        World.SetEnabled<CivilianUnit.SimpleMarch>(e, false);
        World.SetEnabled<CivilianUnit.VerticalMarch>(e, false);
        World.SetEnabled<CivilianUnit.PolarMarch>(e, false);
        World.SetEnabled<CivilianUnit.FlyMarch>(e, false);
        World.SetEnabled<T>(e, true);
        World.Set(e, march);
    }
}
