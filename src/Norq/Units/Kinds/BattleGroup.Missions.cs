using System;
using Engine;
using Engine.Entities;

namespace Norq;

// What the group was told, and how it goes about it.
public abstract partial class BattleGroup<T>
{
    /// <summary>In radii of both groups: farther behind it runs after them, and nearer it stops.</summary>
    const float FALLS_BEHIND = 2, CATCHES_UP = 1.25f;
    /// <summary>A goal that moved less is where it was, and so much nearer is nearer.</summary>
    const float STEP = 0.5f;

    Vector3 _destination;
    /// <summary>Seconds until it sets out.</summary>
    float _wait;
    PatrolState _patrol;
    /// <summary>Whom it follows.</summary>
    Entity _other;

    struct PatrolState
    {
        public Vector3[] points;
        public int index;
        public float minIdleTime, maxIdleTime, idleTime;
        public bool randomize;
        /// <summary>A fight came between.</summary>
        public bool attack;
    }

    public void Idle() => Begin(State.IDLE);

    /// <summary>It stays, and fights whoever comes near.</summary>
    public void Hold()
    {
        if (!IsFightingAs(State.HOLD)) Begin(State.HOLD);
    }

    void Begin(State next)
    {
        state = next;
        action.Idle();
    }

    /// <summary>Scripts tell the same again and again, some in each frame: then the fight goes on, or nobody would ever strike.</summary>
    bool IsFightingAs(State told) => state == told && action.state == ActionState.ATTACK;

    /// <param name="waitTimes">Seconds until it sets out.</param>
    public void March(Vector3 destination, float waitTimes = 0) => SetOut(State.MARCH, destination, waitTimes);
    /// <summary>It fights whoever is near its way, and then goes on. Also once it is there it isn't idle until it is told.</summary>
    public void AttackMarch(Vector3 destination, float waitTimes = 0) => SetOut(State.ATTACK_MARCH, destination, waitTimes);

    void SetOut(State next, Vector3 destination, float waitTimes)
    {
        bool goesOn = next == State.ATTACK_MARCH && IsFightingAs(next) && (destination - _destination).sqrMagnitude < STEP * STEP;
        (state, _destination, _wait) = (next, destination, waitTimes);
        if (!(waitTimes > 0) && !goesOn) action.March(destination);
    }

    public void Attack(Entity tar)
    {
        if (IsFightingAs(State.ATTACK) && action.foe == tar) return;
        state = State.ATTACK;
        if (handle != Entity.Null) action.Attack(tar);
    }

    public void Follow(Entity tar)
    {
        if (IsFightingAs(State.FOLLOW) && _other == tar) return;
        _other = tar;
        Begin(State.FOLLOW);
    }

    /// <summary>From point to point, round and round.</summary>
    /// <param name="minIdleTime">Seconds that it stays at each, from this...</param>
    /// <param name="maxIdleTime">...to this.</param>
    /// <param name="randomize">In no order.</param>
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
                if (action.state == ActionState.IDLE && action.ShallSetOut(_destination)) action.March(_destination);
                break;
            case State.PATROL: UpdatePatrol(); break;
            case State.FOLLOW: UpdateFollow(); break;
        }
    }

    /// <summary>True while it fights, also somebody whom it has found just now.</summary>
    /// <param name="chaseDistance">
    /// At 0 it looks no farther than it can reach. Who follows somebody has no number, and looks no farther than he may leave him:
    /// else he would run to and fro between both for ever.
    /// </param>
    bool TryEngage(float? chaseDistance)
    {
        bool isFighting = action.state == ActionState.ATTACK;
        if (isFighting && !action.isOnTheWay) return true;
        // On its way to a foe it fights whom it meets: two companies that both ran on would push through each other without a blow.
        T? seeker = chaseDistance > 0 && !isFighting ? null : (T)this;
        if (!TryGetNearestEnemy(_data.team, position.xz(), _data.searchDistance, out T enemy, seeker)) return isFighting;
        action.Attack(enemy.handle, chaseDistance);
        return true;
    }

    /// <summary>True if it needn't leave its place for that, or whom it follows.</summary>
    bool CanFight(T enemy)
    {
        if (action.IsInReach(enemy)) return true;
        if (state != State.FOLLOW || !TryGet(_other, out T leading)) return false;
        Vector3 stand = enemy.ground + (ground - enemy.ground).normalized * action.ReachOf(enemy);
        return (stand - leading.ground).magnitude <= FALLS_BEHIND * (leading._data.radius + _data.radius);
    }

    bool IsWaiting()
    {
        if (!(_wait > 0)) return false;
        _wait -= Time.deltaTime;
        if (!(_wait > 0)) action.March(_destination);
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
        if (!TryGet(_other, out T leading))
        {
            Idle();
            return;
        }
        float away = (leading.ground - ground).magnitude, both = leading._data.radius + _data.radius;
        if (away > FALLS_BEHIND * both)
        {
            if (action.ShallSetOut(leading.ground, leading._data.radius)) action.March(leading.ground);
        }
        else if (action.state == ActionState.IDLE) TryEngage(null);
        else if (action.state == ActionState.MARCH && away < CATCHES_UP * both) action.Idle();
    }
}
