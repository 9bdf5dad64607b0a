using System;
using Engine;
using Engine.Entities;

namespace Norq;

public abstract partial class BattleGroup<T>
{
    /// <summary>Runs the group's current action. Only this class orders the group to march or attack.</summary>
    public sealed class ActionStateMachine
    {
        /// <summary>Enemies can be fought up to this multiple of the group's reach.</summary>
        const float TOLERANCE = 1.125f;
        const float ARRIVED = 0.316f;
        /// <summary>Seconds for which a group may stand before its enemy without any member attacking it.</summary>
        const float APART = 3;

        readonly BattleGroup<T> _context;
        Vector3 _start;
        float? _chaseDistance;
        /// <summary>Destination of the last march, and its distance when the march began; infinite after a new order or a fight.</summary>
        Vector3 _goal;
        float _away = float.PositiveInfinity;
        /// <summary>The navigation system's obstacle stamp when the last march began.</summary>
        int _obstacles;
        /// <summary>Whether this fight has given the units an order, which must be cancelled when the fight ends.</summary>
        bool _clean;
        /// <summary>Seconds for which the group has stood before its enemy without any member attacking it.</summary>
        float _apart;

        internal ActionStateMachine(BattleGroup<T> context) => _context = context;

        public ActionState state { get; private set; }
        /// <summary>Leader of the group that it attacks; the null entity if none.</summary>
        internal Entity foe { get; private set; }
        internal bool isOnTheWay => Is(UnitGroup.State.MARCH);
        /// <summary>
        /// Groups stop where their ranks and longest weapons reach the enemy. That may be too far for most members, especially after the
        /// others have died. If no member attacks from there for a while, all members advance on the enemy.
        /// </summary>
        internal bool letsAllGo => state == ActionState.ATTACK && _apart >= APART && _context._data.moveable
            && (!(_chaseDistance <= 0 || _context.state == State.FOLLOW) // holding or following groups only fight enemies in their radius
                || TryGet(foe, out T enemy) && GetWay(enemy.ground) <= _context._data.radius);

        public void Idle()
        {
            Halt();
            _away = float.PositiveInfinity;
        }

        void Halt()
        {
            if (state == ActionState.MARCH || state == ActionState.ATTACK && _clean) groups.Idle(_context.handle);
            (state, foe) = (ActionState.IDLE, Entity.Null);
        }

        public void March(Vector3 destination)
        {
            Halt();
            state = ActionState.MARCH;
            GoTo(destination);
        }

        /// <summary>Plans the current march again after its members' speeds have changed, unless it is almost over.</summary>
        internal void UpdateSpeed()
        {
            if (state == ActionState.MARCH && GetWay(_goal) > ARRIVED) GoTo(_goal);
        }

        void GoTo(Vector3 goal)
        {
            float away = GetWay(goal);
            bool isOnTheWay = groups.March(_context.handle, goal);
            (_goal, _away) = (goal, isOnTheWay ? away : float.PositiveInfinity);
            (_obstacles, _apart) = (Framework.Nav.obstacleStamp, 0);
        }

        /// <summary>
        /// Whether the group should start marching to the goal. False while it is on its way there, and
        /// after a march that brought it no nearer. A path search has a limited range, so distant goals
        /// take several marches, and some goals can't be reached until an obstacle is removed.
        /// </summary>
        /// <param name="tolerance">Goals within this distance of the last march's destination count as the same.</param>
        internal bool ShallSetOut(Vector3 goal, float tolerance = 0)
        {
            float away = GetWay(goal);
            tolerance = MathF.Max(tolerance, STEP); // groups shift a little while their members find space
            if (!(away > ARRIVED)) return false;
            if ((goal - _goal).sqrMagnitude >= tolerance * tolerance) return true;
            return !Is(UnitGroup.State.MARCH) && (away < _away - STEP || _obstacles != Framework.Nav.obstacleStamp);
        }

        /// <summary>Horizontal distance from the leader, which arrives before its members.</summary>
        float GetWay(Vector3 goal) =>
            groups.World.TryGet(_context.handle, out LocalTransform leader) ? (goal - leader.Position).xz().magnitude : 0;

        /// <param name="chaseDistance">How far the fight may lead the group away from where it is now; null for any distance.</param>
        public void Attack(Entity foe, float? chaseDistance = null)
        {
            Idle();
            (_start, _clean, _apart) = (_context.ground, false, 0);
            (this.foe, _chaseDistance) = (foe, chaseDistance);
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
            Vector3 place = _context.ground;
            if (!TryGet(foe, out T enemy))
            {
                Idle();
                return;
            }
            if (IsInReach(enemy) || GetWay(enemy.ground) < STEP) // a group without a layout has no radius
            {
                if (!Is(UnitGroup.State.ATTACK) || !_clean) groups.Attack(_context.handle, enemy.handle);
                (_clean, _away) = (true, float.PositiveInfinity);
                if (_apart < APART) _apart = _context.Strikes(enemy) ? 0 : _apart + Time.deltaTime;
                return;
            }
            if (!own.moveable || !_context.HasMen() || (place - _start).sqrMagnitude >= _chaseDistance * _chaseDistance)
            {
                Idle();
                return;
            }
            if (!ShallSetOut(enemy.ground)) return;
            GoTo(enemy.ground);
            _clean = true;
        }

        internal bool IsInReach(T enemy)
        {
            float reach = ReachOf(enemy) * TOLERANCE;
            return (enemy.position - _context.position).xz().sqrMagnitude < reach * reach // most are too far away at any height
                && (enemy.ground - _context.ground).sqrMagnitude < reach * reach;
        }

        internal float ReachOf(T enemy)
        {
            groups.World.TryGet(enemy.handle, out UnitGroup group);
            return MathF.Max(enemy._data.radius, group.walls) + _context._data.radius + _context._data.attackRadius;
        }

        bool Is(UnitGroup.State wanted) => UnitGroup.IsState(groups.World, _context.handle, wanted);
    }
}
