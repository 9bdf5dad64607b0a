/*
 * Moves marching leaders along their corners by time, not by distance. The job writes only to
 * components in its own chunk, so it can run in parallel. A leader stands still while its waypoint
 * is 0, until MarchSystem has written the corners; then Advance places it in each frame. In the
 * update after its time is used up, the state turns to IDLE, and from the next one on the rotation
 * comes from AttackRelation.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Moves leaders along their paths. Leaders that don't march face their enemies.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class StateMachineSystem : GameSystem
    {
        /// <summary>Degrees per frame. If a leader turns by more, its members get new slots, so that they needn't run around it.</summary>
        const float SHARP_TURN = 30;

        Query _leaders = null!;

        protected override void OnCreate() =>
            _leaders = World.Query().All<UnitGroup, StateMachine, March, MarchPathCorner>()
                .All<LocalTransform, UpdatePlacement, AttackRelation>().Build();

        protected override void OnUpdate() => Dependency = _leaders.ScheduleParallel(new Move { deltaTime = DeltaTime });

        struct Move : IChunkJob
        {
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                Span<March> marches = chunk.Write<March>();
                Span<UnitGroup> groups = chunk.Write<UnitGroup>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                Span<UpdatePlacement> requests = chunk.Write<UpdatePlacement>();
                ReadOnlySpan<AttackRelation> relations = chunk.Read<AttackRelation>();
                foreach (int i in chunk)
                {
                    Quaternion previousRotation = poses[i].Rotation;
                    if (machines[i].state != State.MARCH) poses[i].Rotation = relations[i].rotation;
                    else if (!marches[i].IsReady) continue;
                    else if (marches[i].IsFinished) machines[i].state = State.IDLE;
                    else
                    {
                        groups[i].speed = marches[i].speed;
                        Advance(ref marches[i], chunk.Buffer<MarchPathCorner>(i), ref poses[i]);
                    }
                    // Compares with the last frame only: a corner of 90 degrees asks for new
                    // slots, a slow turn of 10 degrees per frame doesn't.
                    if (GeometryUtils.Angle(poses[i].Rotation, previousRotation) > SHARP_TURN) requests[i].value = true;
                }
            }

            readonly void Advance(ref March march, Buffer<MarchPathCorner> corners, ref LocalTransform pose)
            {
                // Stops exactly at the duration, which makes IsFinished true for the next update.
                march.time = MathF.Min(march.time + deltaTime, march.duration);
                while (march.waypoint < corners.Length && march.time >= corners[march.waypoint].duration) march.waypoint++;
                // Past the last corner, the waypoint equals the length, so the last stretch is
                // kept. Example with corner times 0, 2 and 5: time 2.1 gives waypoint 2 and a Lerp
                // factor of 0.1 / 3; time 5 gives waypoint 3, but index 2 and factor 1.
                int to = Math.Min(march.waypoint, corners.Length - 1);
                MarchPathCorner next = corners[to], last = corners[to - 1];
                float duration = next.duration - last.duration;
                // Path corners at the same place have the same time: there is no direction to
                // face, and the division below would be by 0.
                if (duration <= 0) return;
                Vector3 direction = next.value - last.value;
                // Leaves out the height difference, so that the leader stays upright on slopes.
                pose.Rotation = Quaternion.LookRotation(new Vector3(direction.x, 0, direction.z));
                pose.Position = Vector3.Lerp(last.value, next.value, (march.time - last.duration) / duration);
            }
        }
    }
}
