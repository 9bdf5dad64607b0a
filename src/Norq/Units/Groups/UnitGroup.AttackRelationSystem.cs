/*
 * Rebuilds, on each update, the list of enemy units around each group leader and the direction the
 * group should face. The update first gathers every group that has a target into one list, then a
 * parallel job goes through the leaders and searches that list for groups that target them. The
 * order in which enemies are found matters: it decides which one sets the rotation, and whose
 * units enter the member buffer before it is full.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>
    /// Finds each group's enemies: first the group that it attacks, then those that attack it. Also calculates the rotation towards the
    /// first one.
    /// </summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class AttackRelationSystem : GameSystem
    {
        struct Attacker
        {
            public Entity leader, target;
        }

        Query _attackers = null!, _leaders = null!;

        protected override void OnCreate()
        {
            _attackers = World.Query().All<LocalTransform, Visibility, UnitGroup, Attack, Placement>().Build();
            _leaders = World.Query().All<UnitGroup, LocalTransform, Attack, AttackRelation, AttackRelationMember>().Build();
        }

        protected override void OnUpdate()
        {
            // Attack only leads from an attacker to its target, so a leader can't see who attacks
            // it. This list, complete before the job is scheduled, lets the job look that up in
            // reverse.
            var attackers = new NativeList<Attacker>(Allocator.Temporary);
            foreach (Chunk chunk in _attackers)
                foreach (int i in chunk)
                    if (chunk.Read<Attack>()[i].value is var target && target != Entity.Null)
                        attackers.Add(new Attacker { leader = chunk.Entities[i], target = target });
            Dependency = _leaders.ScheduleParallel(new Relate { entities = World.Entities, attackers = attackers }, batch: 1);
        }

        struct Relate : IChunkJob
        {
            public EntityRows entities;
            public NativeList<Attacker> attackers;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Attack> attacks = chunk.Read<Attack>();
                Span<AttackRelation> relations = chunk.Write<AttackRelation>();
                Span<Entity> enemies = stackalloc Entity[MAX_ATTACK_RELATIONS];
                foreach (int i in chunk)
                {
                    Buffer<AttackRelationMember> members = chunk.Buffer<AttackRelationMember>(i);
                    // The buffer keeps its content between updates, so without this, units would
                    // pile up and old enemies would stay.
                    members.Clear();
                    ReadOnlySpan<Entity> related = enemies[..FindEnemies(chunk.Entities[i], attacks[i].value, enemies)];
                    relations[i].rotation = GetRotation(poses[i], related);
                    foreach (Entity enemy in related) AddMembers(enemy, enemy == attacks[i].value, members);
                }
            }

            /// <summary>
            /// Fills the span from its start and returns how many entries are valid. The target
            /// comes first and only counts if it has placements, which means that it is a group.
            /// </summary>
            readonly int FindEnemies(Entity leader, Entity target, Span<Entity> enemies)
            {
                int count = 0;
                if (entities[target].Has<Placement>()) enemies[count++] = target;
                foreach (ref Attacker attacker in attackers)
                {
                    // Two groups that attack each other would otherwise meet twice: if A and B
                    // target each other, B is already in A's list as its target.
                    if (attacker.target != leader || attacker.leader == leader || attacker.leader == target) continue;
                    if (count == enemies.Length) break;
                    enemies[count++] = attacker.leader;
                }
                return count;
            }

            /// <summary>Returns the rotation towards the first enemy group, or the group's current rotation if it has no enemies.</summary>
            readonly Quaternion GetRotation(in LocalTransform pose, ReadOnlySpan<Entity> enemies)
            {
                foreach (Entity enemy in enemies)
                {
                    // An enemy without a transform is passed over, so the rotation can come from a
                    // later one.
                    if (!entities[enemy].TryGet(out LocalTransform enemyPose)) continue;
                    Vector3 direction = enemyPose.Position - pose.Position;
                    // The height difference is dropped, so the group turns on the spot without
                    // tilting up or down a slope.
                    return Quaternion.LookRotation(new Vector3(direction.x, 0, direction.z));
                }
                return pose.Rotation;
            }

            readonly void AddMembers(Entity enemy, bool isTarget, Buffer<AttackRelationMember> members)
            {
                entities[enemy].TryGet(out Buffer<Placement> placements);
                foreach (ref Placement slot in placements)
                {
                    // The limit holds for all enemy groups together, because they share this
                    // buffer. The units of later groups are the ones left out.
                    if (members.Length == MAX_ATTACK_MEMBERS) return;
                    EntityRow unit = entities[slot.member];
                    // Only virtual slots are checked with Unit.IsDead here; the others depend on
                    // IsAttackable alone.
                    if (!slot.IsAttackable || slot.IsVirtual && Unit.IsDead(unit) || !unit.TryGet(out LocalTransform memberPose)) continue;
                    var member = new AttackRelationMember(slot.member, memberPose.Position.xz());
                    if (isTarget) member.Set(AttackRelationMask.ATTACK_TARGET);
                    if (slot.IsVirtual) member.Set(AttackRelationMask.VIRTUAL);
                    members.Add(member);
                }
            }
        }
    }
}
