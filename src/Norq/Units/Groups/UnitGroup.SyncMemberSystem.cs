using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>
    /// The members over which indicators can be shown, as of the last frame. All of them are visible and alive.
    /// A component of the <see cref="SyncMemberSystem"/>'s own entity.
    /// </summary>
    public struct UnitGroupSyncMembers : IComponent
    {
        public struct Stride
        {
            public int offset, len;
        }

        /// <summary>Maps a group's leader to the range of <see cref="members"/> that contains the group's visible members.</summary>
        public NativeHashMap<Entity, Stride> strides;
        public NativeList<UnitGroupMemberData> members;

        public readonly bool TryGet(Entity leader, out ReadOnlySpan<UnitGroupMemberData> found)
        {
            bool isFound = strides.TryGetValue(leader, out Stride stride);
            found = members.AsSpan().Slice(stride.offset, stride.len);
            return isFound;
        }
    }

    /// <summary>Lists visible members, so that indicators can be shown over them.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class SyncMemberSystem : GameSystem
    {
        Query _leaders = null!;
        /// <summary>The lists that are filled in this frame, while those of the last frame are read.</summary>
        UnitGroupSyncMembers _next;

        protected override void OnCreate() => _leaders = World.Query().All<UnitGroup, Placement>().Build();

        protected override void OnStartRunning()
        {
            _next = Create();
            World.Add(Self, Create());
        }

        static UnitGroupSyncMembers Create() => new() { strides = new(32, Allocator.Persistent), members = new(128, Allocator.Persistent) };

        protected override void OnStopRunning()
        {
            Dispose(_next);
            Dispose(World.Get<UnitGroupSyncMembers>(Self));
            World.Remove<UnitGroupSyncMembers>(Self);
        }

        static void Dispose(UnitGroupSyncMembers lists)
        {
            lists.strides.Dispose();
            lists.members.Dispose();
        }

        protected override void OnUpdate()
        {
            ref UnitGroupSyncMembers current = ref World.Get<UnitGroupSyncMembers>(Self);
            (current, _next) = (_next, current);
            _next.strides.Clear();
            _next.members.Clear();
            Dependency = _leaders.Schedule(new Collect { entities = World.Entities, lists = _next });
        }

        struct Collect : IChunkJob
        {
            public EntityRows entities;
            public UnitGroupSyncMembers lists;

            public readonly void Execute(in Chunk chunk)
            {
                foreach (int i in chunk)
                {
                    int offset = lists.members.Length;
                    foreach (ref Placement slot in chunk.Buffer<Placement>(i))
                        if (slot.IsAlive && !(slot.IsVirtual && Unit.IsDead(entities[slot.member]))) Add(slot.member);
                    int length = lists.members.Length - offset;
                    if (length > 0) lists.strides[chunk.Entities[i]] = new UnitGroupSyncMembers.Stride { offset = offset, len = length };
                }
            }

            readonly void Add(Entity id)
            {
                EntityRow member = entities[id];
                if (!member.TryGet(out Visibility visibility) || !visibility.value || !member.TryGet(out SteeringAgent agent)
                    || !member.TryGet(out LocalTransform pose) || !member.TryGet(out GPUAnimationColorPalette palette)) return;
                member.TryGet(out Altitude altitude);
                pose.Position.y -= altitude.offset;
                lists.members.Add(new UnitGroupMemberData
                {
                    id = id, color = palette.value, translation = pose.Position, radius = agent.radius,
                });
            }
        }
    }
}
