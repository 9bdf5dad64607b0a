using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Moves and turns agents by the velocities that collision avoidance has chosen.</summary>
[InGroup<SteeringBehaviourSystemGroup>]
public sealed partial class SteeringBehaviourSystem : GameSystem
{
    Query _agents = null!;

    protected override void OnCreate() =>
        _agents = World.Query().All<SteeringAgent, SteeringVel, SteeringBehaviour, LocalTransform>().Build();

    protected override void OnUpdate()
    {
        var frame = World.System<SteeringBehaviourSystemGroup>();
        Dependency = _agents.ScheduleParallel(new Steer { deltaTime = frame.StepTime, isFirst = frame.IsFirst, isLast = frame.IsLast });
    }

    struct Steer : IChunkJob
    {
        public float deltaTime;
        /// <summary>Whether this is the frame's first or last step. The desired velocity stays the same in all steps of a frame.</summary>
        public bool isFirst, isLast;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
            ReadOnlySpan<SteeringVel> velocities = chunk.Read<SteeringVel>();
            Span<SteeringBehaviour> steerings = chunk.Write<SteeringBehaviour>();
            Span<LocalTransform> poses = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                Vector3 position = poses[i].Position;
                Step(agents[i], velocities[i].value, steerings[i], ref poses[i]);
                if (isFirst) steerings[i].lastPosition = position;
                if (isLast) steerings[i] = new SteeringBehaviour { lastPosition = steerings[i].lastPosition };
            }
        }

        /// <summary>
        /// Moves and turns an agent. Agents that barely move stay where they are. Slow agents keep their rotation unless they want to look
        /// in a certain direction.
        /// </summary>
        readonly void Step(in SteeringAgent agent, Vector3 velocity, in SteeringBehaviour steering, ref LocalTransform pose)
        {
            float topSq = agent.speed * agent.speed, speedSq = velocity.sqrMagnitude;
            if (speedSq > topSq * SteeringBehaviour.STOPPING_SPEED_RATIO_SQ) pose.Position += velocity * deltaTime;

            var facing = new Vector3(steering.desireDir.x, 0, steering.desireDir.z);
            bool looksAhead = facing.sqrMagnitude <= SteeringBehaviour.EPSILON_SQ
                && steering.desire.sqrMagnitude > SteeringBehaviour.EPSILON_SQ;
            if (looksAhead && speedSq > topSq * SteeringBehaviour.STOPPING_TURN_SPEED_RATIO_SQ) facing = velocity;
            if (facing.sqrMagnitude > SteeringBehaviour.EPSILON_SQ)
                pose.Rotation = SteeringBehaviour.SmoothRotateTo(pose.Rotation, facing, agent.turnspeed, deltaTime);
        }
    }
}
