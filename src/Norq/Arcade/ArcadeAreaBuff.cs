using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Strengthens or weakens the units of a team that are near a certain unit, such as a building or a drummer, until that unit dies.
/// <see cref="ArcadeUnit.AddBuffTemplatePath"/> makes this visible.
/// </summary>
[Stored, Requires(typeof(ArcadeActor))]
public sealed partial class ArcadeAreaBuff : Engine.Behaviour
{
    public ArcadeTeam team;
    public ArcadeUnit.Buff.Type type;
    public float radius = 1;
    /// <summary>Fraction that is added to the units' attack or speed; negative to weaken them.</summary>
    public float value;

    /// <summary>The area buffs around a unit. The entity with this component follows the unit.</summary>
    public sealed class AreaBuff : IManagedComponent
    {
        public Entity leader;
        public required List<ArcadeAreaBuff> buffs;
        /// <summary>Seconds until each buff is given again, in the order of <see cref="buffs"/>.</summary>
        public required List<float> timers;
    }

    /// <summary>Starts the area buffs on an object and on active objects below it.</summary>
    /// <param name="leader">The unit that the buffs surround. They end when it dies.</param>
    public static void InitializeAreaBuffs(Entity leader, Transform transform)
    {
        ArcadeAreaBuff[] found = transform.GetComponentsInChildren<ArcadeAreaBuff>();
        if (found.Length == 0) return;
        World world = Framework.DefaultWorld;
        world.System<ArcadeAreaBuffSystem>();
        Entity aura = world.Create(world.Archetype(typeof(LocalTransform), typeof(AreaBuff)));
        world.Set(aura, new AreaBuff { leader = leader, buffs = [.. found], timers = [.. new float[found.Length]] });
    }

    [InGroup<UnitSystemGroup>]
    public sealed partial class ArcadeAreaBuffSystem : GameSystem
    {
        /// <summary>Seconds that a buff lasts, and the shorter interval at which it is renewed.</summary>
        const float DURATION = 0.25f, INTERVAL = 0.2f;

        Query _auras = null!;

        protected override void OnCreate()
        {
            _auras = World.Query().All<LocalTransform, AreaBuff>().Build();
            RunWhileAny(_auras);
        }

        protected override void OnUpdate()
        {
            using CommandBuffer commands = World.Commands();
            foreach (Chunk chunk in _auras)
                foreach (int i in chunk)
                {
                    AreaBuff aura = World.Get<AreaBuff>(chunk.Entities[i]);
                    EntityRow leader = World.Entities[aura.leader];
                    if (!leader.TryGet(out LocalTransform transform)
                        || leader.TryGet(out Unit.StateMachine machine) && machine.state == Unit.State.DIE)
                    {
                        commands.Destroy(chunk.Entities[i]);
                        continue;
                    }
                    chunk.Write<LocalTransform>()[i].Position = transform.Position;
                    Give(aura, transform.Position);
                }
            commands.Playback();
        }

        void Give(AreaBuff aura, Vector3 position)
        {
            for (int i = 0; i < aura.buffs.Count; i++)
            {
                aura.timers[i] -= DeltaTime;
                if (aura.timers[i] > 0) continue;
                ArcadeAreaBuff buff = aura.buffs[i];
                ArcadeBattleEventType type = ArcadeUnit.GetEventType(buff.type);
                ArcadeBattleField.CreateBattleEvent(aura.leader, type, buff.team, position, buff.radius, DURATION, buff.value);
                aura.timers[i] = INTERVAL;
            }
        }
    }
}
