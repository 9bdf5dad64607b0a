using System;
using Engine;
using Engine.Entities;

namespace Norq;

public abstract partial class BattleGroup<T>
{
    /// <summary>What the group does right now. Nobody else gives it orders.</summary>
    public sealed class ActionStateMachine
    {
        /// <summary>So much farther than they reach groups still count as fighting.</summary>
        const float TOLERANCE = 1.125f;
        const float ARRIVED = 0.316f;
        /// <summary>Seconds for which a group may stand before its foes and strike nobody.</summary>
        const float APART = 3;

        readonly BattleGroup<T> _context;
        Vector3 _start;
        float? _chaseDistance;
        /// <summary>
        /// Where the last march led, and how far away that was when it began: endless once a new order or a fight came between.
        /// </summary>
        Vector3 _goal;
        float _away = float.PositiveInfinity;
        /// <summary>Which obstacles there were then.</summary>
        int _obstacles;
        /// <summary>The fight has given orders that end with it.</summary>
        bool _clean;
        /// <summary>Seconds for which it has stood before its foe, and nobody struck him.</summary>
        float _apart;

        internal ActionStateMachine(BattleGroup<T> context) => _context = context;

        public ActionState state { get; private set; }
        /// <summary>Whom it attacks.</summary>
        internal Entity foe { get; private set; }
        internal bool isOnTheWay => Is(UnitGroup.State.MARCH);
        /// <summary>
        /// Groups halt as far from their foes as their ranks and longest weapons reach. That may be too far for most, above all once
        /// the others have fallen: when nobody strikes from there all men go for him.
        /// </summary>
        internal bool letsAllGo => state == ActionState.ATTACK && _apart >= APART && _context._data.moveable
            && (!(_chaseDistance <= 0 || _context.state == State.FOLLOW) // who stays somewhere fights only who comes into his ranks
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

        /// <summary>The march is planned anew, as its members have other speeds, unless it is as good as over.</summary>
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
        /// Not while it is on its way there, nor after a march that brought it no nearer: a way is searched only so far,
        /// so distant goals take several, and some can't be reached before an obstacle goes.
        /// </summary>
        /// <param name="tolerance">A goal that is nearer to where the last march led is the same.</param>
        internal bool ShallSetOut(Vector3 goal, float tolerance = 0)
        {
            float away = GetWay(goal);
            tolerance = MathF.Max(tolerance, STEP); // groups stir a little while their men find room
            if (!(away > ARRIVED)) return false;
            if ((goal - _goal).sqrMagnitude >= tolerance * tolerance) return true;
            return !Is(UnitGroup.State.MARCH) && (away < _away - STEP || _obstacles != Framework.Nav.obstacleStamp);
        }

        /// <summary>From the leader, who is there before his men.</summary>
        float GetWay(Vector3 goal) =>
            groups.World.TryGet(_context.handle, out LocalTransform leader) ? (goal - leader.Position).xz().magnitude : 0;

        /// <param name="chaseDistance">How far the fight may lead it away; without one, for ever.</param>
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
            if (IsInReach(enemy) || GetWay(enemy.ground) < STEP) // a group that nobody has laid out has no size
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
            return (enemy.position - _context.position).xz().sqrMagnitude < reach * reach // most are too far on any ground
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
