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
        /// <summary>An enemy who moved less is where he was.</summary>
        const float STEP = 0.5f;

        readonly BattleGroup<T> _context;
        Entity _foe;
        Vector3 _start, _destination;
        /// <summary>Where it went to reach the enemy.</summary>
        Vector3? _marchPosition;
        float? _chaseDistance;
        /// <summary>The fight has given orders that end with it.</summary>
        bool _clean;

        internal ActionStateMachine(BattleGroup<T> context) => _context = context;

        public ActionState state { get; private set; }

        public void Idle()
        {
            if (state == ActionState.MARCH || state == ActionState.ATTACK && _clean) groups.Idle(_context.handle);
            state = ActionState.IDLE;
        }

        public void March(Vector3 destination)
        {
            Idle();
            (state, _destination) = (ActionState.MARCH, destination);
            groups.March(_context.handle, destination);
        }

        /// <summary>The march is planned anew, as its members have other speeds.</summary>
        internal void UpdateSpeed()
        {
            if (state == ActionState.MARCH) groups.March(_context.handle, _destination);
        }

        /// <param name="chaseDistance">How far the fight may lead it away; without one, for ever.</param>
        public void Attack(Entity foe, float? chaseDistance = null)
        {
            Idle();
            (state, _foe, _start, _chaseDistance, _marchPosition, _clean) = (ActionState.ATTACK, foe, _context.position, chaseDistance, null, false);
        }

        internal void Update()
        {
            if (state == ActionState.MARCH && !Is(UnitGroup.State.MARCH)) Idle();
            else if (state == ActionState.ATTACK) Fight();
        }

        void Fight()
        {
            BattleUnitGroupData own = _context._data;
            Vector3 position = _context.position;
            if (!TryGet(_foe, out T enemy))
            {
                Idle();
                return;
            }
            if (IsInReach(enemy))
            {
                if (!Is(UnitGroup.State.ATTACK) || !_clean) groups.Attack(_context.handle, enemy.handle);
                (_clean, _marchPosition) = (true, null);
                return;
            }
            if (!own.moveable || groups.CountAliveMembers(_context.handle) == 0 || (position - _start).sqrMagnitude > _chaseDistance * _chaseDistance)
            {
                Idle();
                return;
            }
            if (_marchPosition is Vector3 goal && (goal - enemy.position).sqrMagnitude < STEP * STEP && Is(UnitGroup.State.MARCH)) return;
            groups.March(_context.handle, enemy.position);
            (_clean, _marchPosition) = (true, enemy.position);
        }

        internal bool IsInReach(T enemy)
        {
            float reach = (enemy._data.radius + _context._data.radius + _context._data.attackRadius) * TOLERANCE;
            return (enemy.position - _context.position).sqrMagnitude < reach * reach;
        }

        bool Is(UnitGroup.State wanted) => UnitGroup.IsState(groups.World, _context.handle, wanted);
    }
}
