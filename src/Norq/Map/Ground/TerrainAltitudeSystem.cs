using System;
using Engine;
using Engine.Entities;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>
/// Provides the height of the ground, and moves entities with <see cref="Altitude"/> onto it if they are visible or can walk.
/// </summary>
[InGroup<MapGroup>]
public sealed partial class TerrainAltitudeSystem : GameSystem
{
    const float LOWEST = -15.875f;
    /// <summary>
    /// How far picking rays are shifted along x and z, because a ray at the exact border between two pieces of ground may miss both.
    /// The shift must exceed rounding errors, but not be visible.
    /// </summary>
    const float BORDER_OFFSET = 1 / 512f;

    TerrainAltitude _ground;
    Query _onGround = null!;

    /// <summary>Increases when a map is loaded.</summary>
    internal int Version { get; private set; }

    public void Init(Vector2 size, TerrainNavs navs)
    {
        Clear();
        _ground.altitudes = navs.altitudes.ToNative(Allocator.Persistent);
        World.Add(Self, _ground);
        Version++;
    }

    public void Clear()
    {
        if (!_ground.altitudes.IsCreated) return;
        World.Remove<TerrainAltitude>(Self);
        _ground.altitudes.Dispose();
        _ground = default;
    }

    /// <summary>Returns 0 without a map.</summary>
    public float SampleAltitude(Vector2 point) => _ground.SampleAltitude(point);

    /// <summary>Finds the nearest point of the ground under a screen position. Returns false if there is none.</summary>
    public bool TryPick(Camera camera, Vector3 screen, out Vector3 pos)
    {
        Ray ray = camera.ScreenPointToRay(screen);
        // Because of rounding, a ray that hits the border between two pieces of ground may miss both pieces.
        // So a slightly shifted ray is tried first.
        return TryPick(ray, new Vector3(BORDER_OFFSET, 0, BORDER_OFFSET), out pos) || TryPick(ray, Vector3.zero, out pos);
    }

    bool TryPick(Ray ray, Vector3 offset, out Vector3 pos)
    {
        pos = new Vector3(0, LOWEST, 0);
        float nearest = float.PositiveInfinity;
        if (!_ground.altitudes.IsCreated) return false;
        ray.origin += offset;
        foreach (QuadTree.Leaf<NavAltitude> leaf in _ground.altitudes.Search(ray))
            if (TryHit(ray, leaf, out Vector3 hit) && (hit - ray.origin).sqrMagnitude is var distance && distance < nearest)
            {
                pos = hit - offset;
                nearest = distance;
            }
        return nearest < float.PositiveInfinity;
    }

    /// <summary>
    /// Intersects a ray with a rectangle of ground, which is a plane or two
    /// triangles. Its borders at the highest x and z belong to its neighbours.
    /// </summary>
    static bool TryHit(Ray ray, in QuadTree.Leaf<NavAltitude> leaf, out Vector3 hit)
    {
        Rect rect = leaf.rect;
        NavAltitude at = leaf.userdata;
        bool isPlane = NavAltitude.TryGetNormal(at, rect, out Vector3 first, out Vector3 second);
        var bl = new Vector3(rect.xMin, DecodeAltitude(at.bl), rect.yMin);
        var ul = new Vector3(rect.xMin, DecodeAltitude(at.ul), rect.yMax);
        var br = new Vector3(rect.xMax, DecodeAltitude(at.br), rect.yMin);
        bool isHit = GeometryUtils.IntersectPlane(ray, bl, first, out hit) && (isPlane || GeometryUtils.TrangleContans(bl, ul, br, hit));
        if (!isHit && !isPlane)
        {
            var ur = new Vector3(rect.xMax, DecodeAltitude(at.ur), rect.yMax);
            isHit = GeometryUtils.IntersectPlane(ray, ul, second, out hit) && GeometryUtils.TrangleContans(ul, ur, br, hit);
        }
        return isHit && hit.y > LOWEST && hit.x >= rect.xMin && hit.x < rect.xMax && hit.z >= rect.yMin && hit.z < rect.yMax;
    }

    protected override void OnCreate() => _onGround = World.Query().All<Visibility, Altitude, LocalTransform>().Build();

    protected override void OnUpdate()
    {
        if (_ground.altitudes.IsCreated) Dependency = _onGround.ScheduleParallel(new Resolve { ground = _ground });
    }

    protected override void OnDestroy() => Clear();

    struct Resolve : IChunkJob
    {
        public TerrainAltitude ground;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Visibility> visibilities = chunk.Read<Visibility>();
            ReadOnlySpan<Altitude> altitudes = chunk.Read<Altitude>();
            Span<LocalTransform> poses = chunk.Write<LocalTransform>();
            // Units that can walk also need the correct height while they are out of view, because enemies search for them in 3D.
            bool canWalk = chunk.Has<SteeringVel>();
            foreach (int i in chunk)
                if (canWalk || visibilities[i].value)
                    poses[i].Position.y = altitudes[i].offset + ground.SampleAltitude(poses[i].Position.x, poses[i].Position.z);
        }
    }
}
