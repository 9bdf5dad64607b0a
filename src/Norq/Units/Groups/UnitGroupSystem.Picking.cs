using Engine;
using Engine.Entities;

namespace Norq;

// Finds groups under the pointer, and draws the lines of their marches.
public sealed partial class UnitGroupSystem
{
    /// <summary>
    /// Finds the group with this mark whose centre is nearest to the ray through the screen point. Also finds groups behind the camera.
    /// Returns the null entity if there is none.
    /// </summary>
    /// <param name="radius">Maximum distance between the ray and the group's area.</param>
    public Entity Pick(Camera? camera, Vector3 screenPoint, float radius, int mark)
    {
        if (camera == null) return Entity.Null;
        var search = new Search(GetRay(camera, screenPoint), radius);
        foreach (Chunk chunk in _leaders)
            foreach (int i in chunk)
                if (chunk.Read<UnitGroup.PickMark>()[i].value == mark)
                    search.KeepIfNearest(chunk.Entities[i], chunk.Read<LocalTransform>()[i].Position, chunk.Read<UnitGroup>()[i].radius);
        return search.found;
    }

    /// <summary>Like <see cref="Pick"/>, but tests a group's members instead of its whole area.</summary>
    public Entity PickPlacements(Camera? camera, Vector3 screenPoint, float radius, int mark)
    {
        if (camera == null) return Entity.Null;
        var search = new Search(GetRay(camera, screenPoint), radius);
        EntityRows members = World.Entities;
        foreach (Chunk chunk in _leaders)
            foreach (int i in chunk)
            {
                if (chunk.Read<UnitGroup.PickMark>()[i].value != mark) continue;
                foreach (ref UnitGroup.Placement slot in chunk.Buffer<UnitGroup.Placement>(i))
                {
                    EntityRow member = members[slot.member];
                    if (!slot.IsPickable || !member.Has<LocalTransform>() || !member.Has<VisibilityBounds>()) continue;
                    ref LocalTransform pose = ref member.Get<LocalTransform>();
                    ref VisibilityBounds bounds = ref member.Get<VisibilityBounds>();
                    // Skips most members after a quick test, before the exact test below.
                    if (search.IsBeyond(pose.Position, bounds.radius + bounds.translation.magnitude)) continue;
                    if (search.KeepIfNearest(chunk.Entities[i], pose.Position + pose.Rotation * bounds.translation, bounds.radius)) break;
                }
            }
        return search.found;
    }

    /// <summary>
    /// Returns the ray through the point. If the camera renders to a texture, converts the point to the texture's pixels first.
    /// </summary>
    static Ray GetRay(Camera camera, Vector3 screenPoint)
    {
        if (camera.targetTexture is { } texture)
        {
            Vector2 screen = Platform.GetScreenSize();
            screenPoint = new Vector3(screenPoint.x * texture.width / screen.x, screenPoint.y * texture.height / screen.y, screenPoint.z);
        }
        return camera.ScreenPointToRay(screenPoint);
    }

    struct Search(Ray ray, float radius)
    {
        public Entity found;
        float _nearest = float.MaxValue;

        /// <summary>Squared distance from the ray's line, which also extends behind the ray's origin.</summary>
        readonly float DistanceSq(Vector3 center)
        {
            Vector3 offset = center - ray.origin;
            float along = Vector3.Dot(ray.direction, offset);
            return offset.sqrMagnitude - along * along;
        }

        public readonly bool IsBeyond(Vector3 center, float size) => DistanceSq(center) > (size + radius) * (size + radius);

        /// <summary>Keeps the group if it is in reach and not farther from the ray than the group that was kept before.</summary>
        public bool KeepIfNearest(Entity leader, Vector3 center, float size)
        {
            float distanceSq = DistanceSq(center), reach = size + radius;
            if (!(distanceSq <= reach * reach && distanceSq <= _nearest)) return false;
            found = leader;
            _nearest = distanceSq;
            return true;
        }
    }

    /// <summary>Sets the line's points, from the end of the march back to the leader.</summary>
    public void RenderMarchLine(Entity leader, LineRenderer? line)
    {
        var ground = World.System<TerrainAltitudeSystem>();
        EntityRow group = World.Entities[leader];
        if (!group.TryGet(out UnitGroup.March march)
            || !group.TryGet(out Buffer<UnitGroup.MarchPathCorner> corners) || corners.Length == 0) return;
        int remaining = corners.Length - march.waypoint;
        line!.positionCount = remaining + 1;
        line.SetPosition(remaining, group.Get<LocalTransform>().Position);
        for (int i = 0; i < remaining; i++)
        {
            Vector3 corner = corners[corners.Length - 1 - i].value;
            line.SetPosition(i, new Vector3(corner.x, ground.SampleAltitude(corner.xz()), corner.z));
        }
    }
}
