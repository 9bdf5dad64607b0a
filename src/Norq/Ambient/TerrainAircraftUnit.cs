using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Aircraft that decorate the map. They are units that don't fight and have no steering.</summary>
public static partial class TerrainAircraftUnit
{
    /// <summary>Aircraft fade in and out within this distance from the ends of their path, unless they fly in a loop.</summary>
    public const float FADE_DISTANCE = 0.5f;

    const float RADIUS_FACTOR = 0.707f, VISIBLE_MARGIN = 3;

    public enum MoveMode
    {
        Once, Loop, PingPong,
        /// <summary>The aircraft stays where it was created.</summary>
        Static,
    }

    public struct AircraftData : IComponent
    {
        public MoveMode mode;
        public float speed;
        /// <summary>Offset from the path: to the right and upwards.</summary>
        public Vector2 offset;
        /// <summary>Minimum pause at the ends of the path, in seconds. Not used in <see cref="MoveMode.Loop"/>.</summary>
        public float spawneCD;
        /// <summary>Seconds of one lap in <see cref="MoveMode.Loop"/>, otherwise of one trip from end to end.</summary>
        public float duration;
        public float length;
    }

    public struct AircraftInfo : IComponent
    {
        /// <summary>Progress on the path, from 0 to 1; NaN in <see cref="MoveMode.Static"/>.</summary>
        public float t;
        public float elapsedTime;
        /// <summary>The matrix that transforms the path to world space.</summary>
        public Matrix4x4 ltw
        {
            readonly get => field;
            set
            {
                Turn = value.rotation;
                field = value;
            }
        }

        /// <summary>The rotation of <see cref="ltw"/>.</summary>
        public Quaternion Turn { get; private set; }

        /// <summary>Tangent of the spline at the current position.</summary>
        internal Vector3 Tangent;

        /// <summary>False while the aircraft pauses at an end of its path.</summary>
        internal bool IsFlying;
    }

    /// <summary>Enabled while the aircraft pauses at an end of its path.</summary>
    public struct Cooldown : IComponent, IEnableable
    {
        public float value;
    }

    public struct IsInBattleField : IComponent
    {
        public bool value;
        /// <summary>Upper limit of the aircraft's alpha, from 0 to 255. Decreases in battle fields, and increases outside.</summary>
        public byte alpha;
        public bool inited;
    }

    /// <summary>Enabled for aircraft that fly in a straight line. Positions are in world space.</summary>
    public struct LineLerpPath : IComponent, IEnableable
    {
        public Vector3 start, end;
    }

    /// <summary>An area in which aircraft fade out.</summary>
    public struct BattleField : IComponent
    {
        public float radius;
    }

    /// <summary>The components of every aircraft.</summary>
    public struct Archetype : IComponent, IArchetype
    {
        public Engine.Entities.Archetype value;

        public static ArchetypeBuilder Parts => new ArchetypeBuilder()
            .Add<LocalToWorld>().Add<LocalTransform>().Add<VisibilityBounds>().Add<Visibility>()
            .Add(new UnitGPUAnimationRendererTraits()).Add<EffectContainer>()
            .Add<Unit>().Add<Unit.Fallback>().Add<Unit.Priority>().Add<Unit.PersistentEffects>().Add<Unit.Animator>()
            .Add<AircraftData>().Add<AircraftInfo>().Add<Cooldown>().Add<SplineBlobComponent>().Add<IsInBattleField>().Add<LineLerpPath>();

        public static Archetype Create(World world) => new() { value = ArchetypeContext.Get<Archetype>(world) };
    }

    public static Entity CreateBattleField(Vector3 position, float radius)
    {
        World world = Framework.DefaultEntities;
        Entity field = world.Create(world.Archetype(typeof(BattleField), typeof(LocalTransform)));
        world.Set(field, new BattleField { radius = radius });
        world.Set(field, new LocalTransform(position, Quaternion.identity));
        return field;
    }

    /// <summary>Destroys an entity that <see cref="CreateBattleField"/> has created. Ignores all other entities.</summary>
    public static void RemoveBattleField(Entity entity)
    {
        if (Framework.DefaultEntities.Has<BattleField>(entity)) Framework.DefaultEntities.Destroy(entity);
    }

    internal static Entity CreateWithIdle(UnitData? unitData, Vector3 position, Quaternion rotation) =>
        Create(unitData, UnitData.Animation.IDLE, new AircraftData { mode = MoveMode.Static }, default,
            new LocalTransform(position, rotation), default, default);

    /// <summary>Creates an aircraft at a random position on the spline.</summary>
    internal static Entity CreateWithSpline(MoveMode mode, UnitData? unitData, float speed, float cooldown, Vector2 offset,
        Matrix4x4 ltw, Blob<NativeSplineBlob> spline)
    {
        float t = MainRandom.Range(0f, 1f);
        float length = spline.Value.length, duration = SplineRide.GetDuration((SplineMoveMode)mode, length, speed);
        var data = new AircraftData
        {
            mode = mode, speed = speed, offset = offset, spawneCD = cooldown, duration = duration, length = length,
        };
        var info = new AircraftInfo { t = t, elapsedTime = t * duration, ltw = ltw };
        return Create(unitData, UnitData.Animation.RUN, data, info, default, spline, default);
    }

    /// <summary>Creates an aircraft that flies back and forth between two positions. Its first direction is random.</summary>
    internal static Entity CreateWithLine(UnitData? unitData, Vector3 start, Vector3 end, float speed, float cooldown, Vector2 offset)
    {
        bool isBack = MainRandom.Range(0f, 1f) > 0.5f;
        float t = MainRandom.Range(0f, 1f) + (isBack ? 1 : 0);
        float length = (end - start).magnitude, duration = SplineRide.GetDuration(SplineMoveMode.PingPong, length, speed);
        var data = new AircraftData
        {
            mode = MoveMode.PingPong, speed = speed, offset = offset, spawneCD = cooldown, duration = duration, length = length,
        };
        var info = new AircraftInfo { t = t, elapsedTime = t * duration };
        var line = new LineLerpPath { start = start, end = end };
        return Create(unitData, UnitData.Animation.RUN, data, info, default, default, line);
    }

    /// <summary>Creates an aircraft, which is invisible at first and then fades in. The next update places it on its path.</summary>
    static Entity Create(UnitData? unitData, UnitData.Animation clip, in AircraftData data, in AircraftInfo info,
        LocalTransform transform, Blob<NativeSplineBlob> spline, in LineLerpPath line)
    {
        World world = Framework.DefaultEntities;
        Entity entity = world.Create(ArchetypeContext.Get<Archetype>(world));
        UnitResources resources = UnitResources.Create(world, unitData);
        float radius = resources.data.Radius * RADIUS_FACTOR;
        transform.Scale = resources.data.scale;
        world.Set(entity, transform);
        world.Set(entity, resources.GetUnitData(Entity.Null));
        Vector3 centre = resources.data.animation != null ? resources.data.animation.center : default;
        world.Set(entity, new VisibilityBounds { translation = centre, radius = radius, visibleRadius = radius + VISIBLE_MARGIN });
        world.Set(entity, new IsInBattleField { alpha = 255 });
        world.Set(entity, data);
        world.Set(entity, info);
        world.Set(entity, new SplineBlobComponent { value = spline });
        world.Set(entity, line);
        world.SetEnabled<Cooldown>(entity, false);
        world.SetEnabled<SplineBlobComponent>(entity, spline.IsCreated);
        world.SetEnabled<LineLerpPath>(entity, line.start != line.end);
        world.Get<GPUAnimationController>(entity).TryPlay(resources.animator.Value.ClipOf(clip), 0);
        return entity;
    }
}
