using System;
using Engine;
using Engine.Entities;

namespace Norq;

// What the group was told, and how it goes about it.
public abstract partial class BattleGroup<T>
{
    /// <summary>In radii of both groups: farther behind it runs after them, and nearer it stops.</summary>
    const float FALLS_BEHIND = 2, CATCHES_UP = 1.25f;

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
    public void Hold() => Begin(State.HOLD);

    void Begin(State next)
    {
        state = next;
        if (!GoesOnFighting()) action.Idle();
    }

    /// <param name="waitTimes">Seconds until it sets out.</param>
    public void March(Vector3 destination, float waitTimes = 0) => SetOut(State.MARCH, destination, waitTimes);
    /// <summary>It fights whoever is near its way, and then goes on. Also once it is there it isn't idle until it is told.</summary>
    public void AttackMarch(Vector3 destination, float waitTimes = 0) => SetOut(State.ATTACK_MARCH, destination, waitTimes);

    void SetOut(State next, Vector3 destination, float waitTimes)
    {
        (state, _destination, _wait) = (next, destination, waitTimes);
        if (!(waitTimes > 0)) SetOut(destination);
    }

    void SetOut(Vector3 destination)
    {
        if (!GoesOnFighting()) action.March(destination);
    }

    /// <summary>
    /// An order that would lead back to the fight at once doesn't interrupt it. Scripts give the same one every few seconds,
    /// or in each frame: nobody would close in, or strike. Only by <see cref="Idle"/> do they keep the peace.
    /// </summary>
    bool GoesOnFighting()
    {
        if (state is State.IDLE or State.MARCH || action.state != ActionState.ATTACK || !TryFindFoe(out T enemy)) return false;
        action.Attack(enemy.handle, chaseDistance);
        return true;
    }

    public void Attack(Entity tar)
    {
        state = State.ATTACK;
        if (handle != Entity.Null) action.Attack(tar);
    }

    public void Follow(Entity tar)
    {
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
        SetOut(_patrol.points[_patrol.index]);
    }

    protected override void OnUpdate()
    {
        if (handle == Entity.Null) return;
        action.Update();
        Refresh();
        switch (state)
        {
            case State.IDLE or State.HOLD: TryEngage(); break;
            case State.MARCH when !IsWaiting() && action.state != ActionState.MARCH: Idle(); break;
            case State.ATTACK when action.state != ActionState.ATTACK: Idle(); break;
            case State.ATTACK_MARCH when !IsWaiting() && !TryEngage():
                if (action.state == ActionState.IDLE && action.ShallSetOut(_destination)) action.March(_destination);
                break;
            case State.PATROL: UpdatePatrol(); break;
            case State.FOLLOW: UpdateFollow(); break;
        }
    }

    /// <summary>True while it fights, also somebody whom it has found just now.</summary>
    bool TryEngage()
    {
        if (action.isFighting) return true;
        if (!TryFindFoe(out T enemy)) return false;
        if (enemy.handle != action.foe) action.Attack(enemy.handle, chaseDistance);
        return true;
    }

    /// <summary>How far a fight that it begins by itself may lead it away; without a number, for ever.</summary>
    float? chaseDistance => state == State.HOLD ? 0 : state == State.FOLLOW ? null : _data.chaseDistance;

    /// <summary>
    /// Who chases nobody looks no farther than he can reach, and who follows somebody no farther than he may leave him:
    /// else he would run to and fro between both for ever.
    /// </summary>
    bool TryFindFoe(out T enemy)
    {
        T? seeker = chaseDistance <= 0 || state == State.FOLLOW ? (T)this : null;
        return TryGetNearestEnemy(_data.team, position.xz(), _data.searchDistance, out enemy, seeker);
    }

    /// <summary>True if it needn't leave its place for that, or whom it follows.</summary>
    bool CanFight(T enemy) => action.IsInReach(enemy) || state == State.FOLLOW && MayStand(enemy, action.ReachOf(enemy));

    /// <summary>Whether it may go so near to an enemy: who follows somebody stays with him.</summary>
    bool MayStand(T enemy, float away)
    {
        if (state != State.FOLLOW || !TryGet(_other, out T leading)) return true;
        Vector3 stand = enemy.ground + (ground - enemy.ground).normalized * away;
        return (stand - leading.ground).magnitude <= FALLS_BEHIND * (leading._data.radius + _data.radius);
    }

    bool IsWaiting()
    {
        if (!(_wait > 0)) return false;
        _wait -= Time.deltaTime;
        if (!(_wait > 0)) SetOut(_destination);
        return true;
    }

    void UpdatePatrol()
    {
        if (TryEngage()) _patrol.attack = true;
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
        else if (action.state != ActionState.MARCH) TryEngage();
        else if (away < CATCHES_UP * both) action.Idle();
    }
}
