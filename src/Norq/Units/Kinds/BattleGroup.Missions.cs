using System;
using Engine;
using Engine.Entities;

namespace Norq;

// The orders that a group can be given, and how it carries them out.
public abstract partial class BattleGroup<T>
{
    /// <summary>
    /// Distances to the followed group, as multiples of the sum of both radii. This group starts to march if it is farther away than
    /// CATCH_UP_DISTANCE, and stops if it is nearer than STOP_DISTANCE.
    /// </summary>
    const float CATCH_UP_DISTANCE = 2, STOP_DISTANCE = 1.25f;
    /// <summary>Smallest change of a destination, or of the distance to it, that makes a group march again.</summary>
    const float MIN_CHANGE = 0.5f;

    Vector3 _destination;
    /// <summary>Seconds until the group starts to march.</summary>
    float _delay;
    PatrolState _patrol;
    /// <summary>Leader of the group that this group follows.</summary>
    Entity _followed;

    struct PatrolState
    {
        public Vector3[] points;
        public int index;
        public float minIdleTime, maxIdleTime, idleTime;
        public bool randomize;
        /// <summary>Whether a fight has interrupted the patrol.</summary>
        public bool attack;
    }

    public void Idle() => Begin(State.IDLE);

    /// <summary>Orders the group to keep its position and fight enemies that come near.</summary>
    public void Hold()
    {
        if (!IsFightingAs(State.HOLD)) Begin(State.HOLD);
    }

    void Begin(State next)
    {
        state = next;
        action.Idle();
    }

    /// <summary>
    /// Whether the group is already fighting because of the same order. Scripts repeat orders, some in
    /// every frame. If the fight restarted each time, units would never get to attack.
    /// </summary>
    bool IsFightingAs(State order) => state == order && action.state == ActionState.ATTACK;

    /// <param name="waitTimes">Seconds until the group starts to march.</param>
    public void March(Vector3 destination, float waitTimes = 0) => StartMarch(State.MARCH, destination, waitTimes);
    /// <summary>
    /// Marches to the destination, and fights enemies near its path on the way.
    /// After its arrival, the group keeps this order until it gets another one.
    /// </summary>
    public void AttackMarch(Vector3 destination, float waitTimes = 0) => StartMarch(State.ATTACK_MARCH, destination, waitTimes);

    void StartMarch(State next, Vector3 destination, float waitTimes)
    {
        bool isContinued = next == State.ATTACK_MARCH && IsFightingAs(next)
            && (destination - _destination).sqrMagnitude < MIN_CHANGE * MIN_CHANGE;
        state = next;
        _destination = destination;
        _delay = waitTimes;
        if (!(waitTimes > 0) && !isContinued) action.March(destination);
    }

    public void Attack(Entity tar)
    {
        if (IsFightingAs(State.ATTACK) && action.target == tar) return;
        state = State.ATTACK;
        if (handle != Entity.Null) action.Attack(tar);
    }

    public void Follow(Entity tar)
    {
        if (IsFightingAs(State.FOLLOW) && _followed == tar) return;
        _followed = tar;
        Begin(State.FOLLOW);
    }

    /// <summary>Marches from point to point in an endless loop.</summary>
    /// <param name="minIdleTime">Shortest stay at a point, in seconds.</param>
    /// <param name="maxIdleTime">Longest stay at a point, in seconds.</param>
    /// <param name="randomize">Chooses the next point at random.</param>
    public void Patrol(Vector3[]? points, float minIdleTime = 0, float maxIdleTime = 0, bool randomize = false)
    {
        if (points is null) throw new NullReferenceException("A patrol needs points");
        if (points.Length == 0) throw new IndexOutOfRangeException("A patrol needs points");
        _patrol = new PatrolState { points = points, minIdleTime = minIdleTime, maxIdleTime = maxIdleTime, randomize = randomize };
        state = State.PATROL;
        GoToPoint(0);
    }

    void GoToPoint(int next)
    {
        _patrol.index = _patrol.randomize ? MainRandom.Range(0, _patrol.points.Length) : next % _patrol.points.Length;
        GoToPoint();
    }

    void GoToPoint()
    {
        _patrol.idleTime = MainRandom.Range(_patrol.minIdleTime, _patrol.maxIdleTime);
        action.March(_patrol.points[_patrol.index]);
    }

    protected override void OnUpdate()
    {
        if (handle == Entity.Null) return;
        action.Update();
        Refresh();
        switch (state)
        {
            case State.IDLE: TryEngage(_data.chaseDistance); break;
            case State.HOLD: TryEngage(0); break;
            case State.MARCH when !IsWaiting() && action.state != ActionState.MARCH: Idle(); break;
            case State.ATTACK when action.state != ActionState.ATTACK: Idle(); break;
            case State.ATTACK_MARCH when !IsWaiting() && !TryEngage(_data.chaseDistance):
                if (action.state == ActionState.IDLE && action.ShouldMarchTo(_destination)) action.March(_destination);
                break;
            case State.PATROL: UpdatePatrol(); break;
            case State.FOLLOW: UpdateFollow(); break;
        }
    }

    /// <summary>Makes the group attack a nearby enemy, if there is one. Returns whether the group is fighting now.</summary>
    /// <param name="chaseDistance">
    /// How far the group may chase the enemy; 0 to attack only enemies in reach. Null if the group follows another group: it then stays
    /// near that group.
    /// </param>
    bool TryEngage(float? chaseDistance)
    {
        bool isFighting = action.state == ActionState.ATTACK;
        if (isFighting && !action.isMarching) return true;
        // On its way to an enemy the group also fights others that come into reach: two
        // groups that both kept marching would push through each other without a fight.
        T? seeker = chaseDistance > 0 && !isFighting ? null : (T)this;
        if (!TryGetNearestEnemy(_data.team, position.xz(), _data.searchDistance, out T enemy, seeker)) return isFighting;
        action.Attack(enemy.handle, chaseDistance);
        return true;
    }

    /// <summary>Whether the group can fight the enemy without leaving its position, or without losing the group that it follows.</summary>
    bool CanFight(T enemy)
    {
        if (action.IsInReach(enemy)) return true;
        if (state != State.FOLLOW || !TryGet(_followed, out T followed)) return false;
        Vector3 attackPosition = enemy.groundPosition + (groundPosition - enemy.groundPosition).normalized * action.ReachOf(enemy);
        return (attackPosition - followed.groundPosition).magnitude <= CATCH_UP_DISTANCE * (followed._data.radius + _data.radius);
    }

    bool IsWaiting()
    {
        if (!(_delay > 0)) return false;
        _delay -= Time.deltaTime;
        if (!(_delay > 0)) action.March(_destination);
        return true;
    }

    void UpdatePatrol()
    {
        if (TryEngage(_data.chaseDistance)) _patrol.attack = true;
        else if (_patrol.attack)
        {
            _patrol.attack = false;
            GoToPoint();
        }
        else if (action.state == ActionState.IDLE && (_patrol.idleTime -= Time.deltaTime) <= 0) GoToPoint(_patrol.index + 1);
    }

    void UpdateFollow()
    {
        if (!TryGet(_followed, out T followed))
        {
            Idle();
            return;
        }
        float distance = (followed.groundPosition - groundPosition).magnitude, radii = followed._data.radius + _data.radius;
        if (distance > CATCH_UP_DISTANCE * radii)
        {
            if (action.ShouldMarchTo(followed.groundPosition, followed._data.radius)) action.March(followed.groundPosition);
        }
        else if (action.state == ActionState.IDLE) TryEngage(null);
        else if (action.state == ActionState.MARCH && distance < STOP_DISTANCE * radii) action.Idle();
    }
}
