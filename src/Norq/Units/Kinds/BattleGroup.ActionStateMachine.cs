using System;
using Engine;
using Engine.Entities;

namespace Norq;

public abstract partial class BattleGroup<T>
{
    /// <summary>Runs the group's current action.</summary>
    public sealed class ActionStateMachine
    {
        /// <summary>An enemy is in reach if its distance is less than <see cref="ReachOf"/> times this factor.</summary>
        const float TOLERANCE = 1.125f;
        const float ARRIVAL_DISTANCE = 0.316f;
        /// <summary>If the enemy has been in reach for this many seconds without being attacked, all members may advance.</summary>
        const float MAX_TIME_WITHOUT_ATTACK = 3;

        readonly BattleGroup<T> _context;
        Vector3 _fightStart;
        float? _chaseDistance;
        /// <summary>Destination of the last march.</summary>
        Vector3 _goal;
        /// <summary>
        /// The group's distance from the destination when its last march began; infinite if it hasn't marched since its last order or
        /// fight.
        /// </summary>
        float _startDistance = float.PositiveInfinity;
        /// <summary>
        /// Value of <see cref="NavigationSystem.obstacleStamp"/> when the last march began. If the stamp has changed since then, paths
        /// may have changed, too.
        /// </summary>
        int _obstacleStamp;
        /// <summary>Whether this fight has given the group an order, which must be cancelled when the fight ends.</summary>
        bool _hasGivenOrder;
        /// <summary>
        /// Seconds for which the enemy has been in reach without being attacked by this group. Once at the maximum, the value stays there
        /// until the next march or fight.
        /// </summary>
        float _timeWithoutAttack;

        internal ActionStateMachine(BattleGroup<T> context) => _context = context;

        public ActionState state { get; private set; }
        /// <summary>Leader of the group that this group attacks; the null entity if none.</summary>
        internal Entity target { get; private set; }
        internal bool isMarching => Is(UnitGroup.State.MARCH);
        /// <summary>
        /// Whether all members advance on the enemy, because none of them has attacked it for a while. The group may have stopped too far
        /// away for most of their weapons.
        /// </summary>
        internal bool allMembersAdvance => state == ActionState.ATTACK && _timeWithoutAttack >= MAX_TIME_WITHOUT_ATTACK
            && _context._data.moveable
            && (!(_chaseDistance <= 0 || _context.state == State.FOLLOW) // holding or following groups only advance within their radius
                || TryGet(target, out T enemy) && DistanceTo(enemy.groundPosition) <= _context._data.radius);

        public void Idle()
        {
            Halt();
            _startDistance = float.PositiveInfinity;
        }

        void Halt()
        {
            if (state == ActionState.MARCH || state == ActionState.ATTACK && _hasGivenOrder) groups.Idle(_context.handle);
            target = Entity.Null;
            state = ActionState.IDLE;
        }

        public void March(Vector3 destination)
        {
            Halt();
            state = ActionState.MARCH;
            GoTo(destination);
        }

        /// <summary>Plans the current march again after the speeds of members have changed, unless the march is almost over.</summary>
        internal void UpdateSpeed()
        {
            if (state == ActionState.MARCH && DistanceTo(_goal) > ARRIVAL_DISTANCE) GoTo(_goal);
        }

        void GoTo(Vector3 goal)
        {
            float distance = DistanceTo(goal);
            bool hasStarted = groups.March(_context.handle, goal);
            _goal = goal;
            _startDistance = hasStarted ? distance : float.PositiveInfinity;
            _obstacleStamp = Framework.Nav.obstacleStamp;
            _timeWithoutAttack = 0;
        }

        /// <summary>
        /// Whether the group should start marching to the goal. Distant goals take several marches, because path searches have a limited
        /// range. After a march that brought it no nearer, the group waits until obstacles change.
        /// </summary>
        /// <param name="tolerance">Goals within this distance of the last march's destination count as the same.</param>
        internal bool ShouldMarchTo(Vector3 goal, float tolerance = 0)
        {
            float distance = DistanceTo(goal);
            tolerance = MathF.Max(tolerance, MIN_CHANGE); // groups shift a little while their members find space
            if (!(distance > ARRIVAL_DISTANCE)) return false;
            if ((goal - _goal).sqrMagnitude >= tolerance * tolerance) return true;
            return !Is(UnitGroup.State.MARCH) && (distance < _startDistance - MIN_CHANGE || _obstacleStamp != Framework.Nav.obstacleStamp);
        }

        /// <summary>Returns the horizontal distance from the group's leader to the goal. Members may still be farther away.</summary>
        float DistanceTo(Vector3 goal) =>
            groups.World.TryGet(_context.handle, out LocalTransform leader) ? (goal - leader.Position).xz().magnitude : 0;

        /// <param name="chaseDistance">How far the fight may lead the group away from where it is now; null for any distance.</param>
        public void Attack(Entity target, float? chaseDistance = null)
        {
            Idle();
            _fightStart = _context.groundPosition;
            _hasGivenOrder = false;
            _timeWithoutAttack = 0;
            this.target = target;
            _chaseDistance = chaseDistance;
            state = ActionState.ATTACK;
        }

        internal void Update()
        {
            if (state == ActionState.MARCH && !Is(UnitGroup.State.MARCH)) Halt();
            else if (state == ActionState.ATTACK) Fight();
        }

        void Fight()
        {
            BattleUnitGroupData own = _context._data;
            Vector3 position = _context.groundPosition;
            if (!TryGet(target, out T enemy))
            {
                Idle();
                return;
            }
            if (IsInReach(enemy) || DistanceTo(enemy.groundPosition) < MIN_CHANGE) // groups without a layout can have a reach of 0
            {
                if (!Is(UnitGroup.State.ATTACK) || !_hasGivenOrder) groups.Attack(_context.handle, enemy.handle);
                _hasGivenOrder = true;
                _startDistance = float.PositiveInfinity;
                // Once the maximum is reached, all members may advance. Attacks then don't reset the time, or they would end the advance.
                if (_timeWithoutAttack < MAX_TIME_WITHOUT_ATTACK)
                    _timeWithoutAttack = _context.IsAttackingMemberOf(enemy) ? 0 : _timeWithoutAttack + Time.deltaTime;
                return;
            }
            if (!own.moveable || !_context.HasMobileMembers() || (position - _fightStart).sqrMagnitude >= _chaseDistance * _chaseDistance)
            {
                Idle();
                return;
            }
            if (!ShouldMarchTo(enemy.groundPosition)) return;
            GoTo(enemy.groundPosition);
            _hasGivenOrder = true;
        }

        internal bool IsInReach(T enemy)
        {
            float reach = ReachOf(enemy) * TOLERANCE;
            return (enemy.position - _context.position).xz().sqrMagnitude < reach * reach // a quick test that rules out most enemies
                && (enemy.groundPosition - _context.groundPosition).sqrMagnitude < reach * reach;
        }

        internal float ReachOf(T enemy)
        {
            groups.World.TryGet(enemy.handle, out UnitGroup group);
            return MathF.Max(enemy._data.radius, group.obstacleRadius) + _context._data.radius + _context._data.attackRadius;
        }

        bool Is(UnitGroup.State wanted) => UnitGroup.IsState(groups.World, _context.handle, wanted);
    }
}
