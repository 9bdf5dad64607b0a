using System;
using Engine;
using Engine.Entities;

namespace Norq;

// A snapshot of all groups per frame: written by jobs, and read in the next frame.
public sealed partial class UnitGroupSystem
{
    struct FrameData
    {
        public Entity leader;
        public bool visible;
        /// <summary>Whether members need a path around obstacles to get back to the group.</summary>
        public bool needsPath;
        public Quaternion rotation;
        public Vector3 translation, destination;
        public NavStatus nav;
        /// <summary>Remaining seconds of the march.</summary>
        public float duration;
    }

    struct CollectFrameData : IChunkJob
    {
        public EntityRows entities;
        public NativeArray<FrameData> records;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            ReadOnlySpan<Visibility> visibilities = chunk.Read<Visibility>();
            ReadOnlySpan<UnitGroup.March> marches = chunk.Read<UnitGroup.March>();
            ReadOnlySpan<PathToLeader> paths = chunk.Read<PathToLeader>();
            int next = chunk.FirstIndex;
            foreach (int i in chunk)
            {
                ref FrameData record = ref records[next++];
                record = new FrameData
                {
                    leader = chunk.Entities[i], visible = visibilities[i].value,
                    translation = poses[i].Position, rotation = poses[i].Rotation, needsPath = paths[i].isNeeded,
                };
                if (marches[i].IsReady)
                {
                    record.destination = marches[i].destination;
                    record.nav = marches[i].status;
                    record.duration = marches[i].duration - marches[i].time;
                }
                SetAveragePosition(ref record, chunk.Buffer<UnitGroup.Placement>(i));
            }
        }

        /// <summary>
        /// Sets the position to the average of all members that can march. If there is only one, also takes over its rotation.
        /// </summary>
        readonly void SetAveragePosition(ref FrameData record, Buffer<UnitGroup.Placement> placements)
        {
            int count = 0;
            Vector2 sum = default;
            Quaternion rotation = default;
            foreach (ref UnitGroup.Placement slot in placements)
            {
                if (!slot.IsAliveCommonDynamicUnit || !entities[slot.member].TryGet(out LocalTransform pose)) continue;
                count++;
                sum += pose.Position.xz();
                rotation = pose.Rotation;
            }
            if (count > 0) record.translation = new Vector3(sum.x / count, record.translation.y, sum.y / count);
            if (count == 1) record.rotation = rotation;
        }
    }

    void UpdateState(in FrameData record)
    {
        if (!_states.TryGetValue(record.leader, out UnitGroupHybridState? state)) return;
        if (state.version < LastUpdateVersion)
        {
            state.destination = record.destination;
            state.nav = record.nav;
            state.duration = record.duration;
        }
        state.visible = record.visible;
        state.rotation = record.rotation;
        // Without this check, all children of a standing group would update their transforms in every frame.
        if (state.transform != null && !state.transform.position.Equals(record.translation)) state.transform.position = record.translation;
    }
}
