using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    public enum State : byte
    {
        IDLE, DIE, ATTACK, ARRIVE_LEADER, ARRIVE_ATTACK_TARGET, ARRIVE_PLACEMENT, ARRIVE_TARGET, ANIMATE, KNOCKBACK,
    }

    /// <summary>Where the movement system moves a unit.</summary>
    public enum Movement : byte
    {
        NONE, ARRIVE_LEADER, ARRIVE_ATACK_TARGET, ARRIVE_PLACEMENT, ARRIVE_TARGET, KNOCKBACK,
    }

    // The bits of StateMachine.data.
    public const int DATA_MASK_HAS_ENTER_TRANSITION = 1, DATA_MASK_HAS_ENTER_TRANSITION_SHIFT = 0;
    public const int DATA_MASK_HAS_EXIT_TRANSITION = 2, DATA_MASK_HAS_EXIT_TRANSITION_SHIFT = 1;
    public const int DATA_MASK_ATTACK = 4, DATA_MASK_ATTACK_SHIFT = 2;
    public const int DATA_MASK_SPRINT = 8, DATA_MASK_SPRINT_SHIFT = 3;
    public const int DATA_MASK_KNOCKBACK_FLY = 16, DATA_MASK_KNOCKBACK_FLY_SHIFT = 4;
    public const int DATA_MASK_ARRIVE_WAIT = 32, DATA_MASK_ARRIVE_WAIT_SHIFT = 5;
    public const int DATA_MASK_ARRIVED = 64, DATA_MASK_ARRIVED_SHIFT = 6;
    public const int DATA_MASK_MOVEMENT = 0xF00, DATA_MASK_MOVEMENT_SHIFT = 8;

    /// <summary>What a unit does. The <see cref="StateMachineSystem"/> makes units act according to their states.</summary>
    public struct StateMachine : IComponent
    {
        /// <summary>Seconds from a unit's death until it has faded out.</summary>
        public const float DEATH_RESIDENCE_TIME = 12;
        public const float DEATH_GRAVITY = 9.8f, KNOCKBACK_GRAVITY = 9.8f, KNOCKBACK_HEIGHT = 0.5f, MIN_LEADER_RADIUS = 0.25f;

        /// <summary>
        /// The previous and the current state. A state that was replaced before it took effect doesn't count as the previous one.
        /// </summary>
        public State prev, state;
        /// <summary>Remaining seconds of the current state's delay or duration, if it has one.</summary>
        public float time;
        public int data;

        public readonly State State => state;
        public readonly float WaitTime => time;

        /// <summary>Whether the current state was set but hasn't begun yet.</summary>
        public bool HasEnterTransition
        {
            readonly get => Has(DATA_MASK_HAS_ENTER_TRANSITION);
            set => Set(DATA_MASK_HAS_ENTER_TRANSITION, value);
        }
        public bool HasExitTransition
        {
            readonly get => Has(DATA_MASK_HAS_EXIT_TRANSITION);
            set => Set(DATA_MASK_HAS_EXIT_TRANSITION, value);
        }

        /// <summary>Whether the unit is in a fight. Only used by systems like <see cref="SoldierUnit.BehaviourSystem"/>.</summary>
        public bool HasAttack { readonly get => Has(DATA_MASK_ATTACK); set => Set(DATA_MASK_ATTACK, value); }
        public bool HasAnimateSprint { readonly get => Has(DATA_MASK_SPRINT); set => Set(DATA_MASK_SPRINT, value); }
        public bool HasKnockbackFly { readonly get => Has(DATA_MASK_KNOCKBACK_FLY); set => Set(DATA_MASK_KNOCKBACK_FLY, value); }
        public bool HasArriveWait { readonly get => Has(DATA_MASK_ARRIVE_WAIT); set => Set(DATA_MASK_ARRIVE_WAIT, value); }
        public bool HasArrived { readonly get => Has(DATA_MASK_ARRIVED); set => Set(DATA_MASK_ARRIVED, value); }

        public Movement Movement
        {
            readonly get => (Movement)((data & DATA_MASK_MOVEMENT) >> DATA_MASK_MOVEMENT_SHIFT);
            set => data = data & ~DATA_MASK_MOVEMENT | (int)value << DATA_MASK_MOVEMENT_SHIFT;
        }

        public void SetState(State next)
        {
            if (!HasEnterTransition) prev = state;
            state = next;
            data |= DATA_MASK_HAS_ENTER_TRANSITION | DATA_MASK_HAS_EXIT_TRANSITION;
        }

        public void Idle() => SetState(State.IDLE);
        public void Die(bool immediate) => SetState(State.DIE, immediate ? 0 : DEATH_RESIDENCE_TIME);
        public void Attack(float waitTime) => SetState(State.ATTACK, waitTime);
        public void ArriveLeader(float waitTime) => Arrive(State.ARRIVE_LEADER, waitTime);
        public void ArriveAttackTarget(float waitTime) => Arrive(State.ARRIVE_ATTACK_TARGET, waitTime);
        public void ArrivePlacement(float waitTime) => Arrive(State.ARRIVE_PLACEMENT, waitTime);
        public void ArriveTarget(float waitTime) => Arrive(State.ARRIVE_TARGET, waitTime);

        public void Knockback(ref Knockback knockback, float duration, Vector3 velocity, bool fly)
        {
            SetState(State.KNOCKBACK, duration);
            knockback.vel = velocity;
            HasKnockbackFly = fly;
        }

        /// <summary>Plays an animation. If it is invalid, makes the unit idle and returns false.</summary>
        public bool Animate(ref Animator animator, UnitData.Animation index, UnitData.AnimationMode mode)
        {
            if (index >= UnitData.Animation.MAX)
            {
                Idle();
                return false;
            }
            SetState(State.ANIMATE);
            HasAnimateSprint = false;
            animator.Run(index, mode == UnitData.AnimationMode.NONE ? UnitData.AnimationMode.ONCE : mode);
            return true;
        }

        void SetState(State next, float seconds)
        {
            time = seconds;
            SetState(next);
        }

        void Arrive(State next, float waitTime)
        {
            SetState(next, waitTime);
            data &= ~(DATA_MASK_ARRIVE_WAIT | DATA_MASK_ARRIVED);
        }

        readonly bool Has(int bit) => (data & bit) != 0;
        void Set(int bit, bool isOn) => data = isOn ? data | bit : data & ~bit;
    }
}
