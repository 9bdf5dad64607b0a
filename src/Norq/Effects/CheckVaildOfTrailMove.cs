using Engine;

namespace Norq.Orvane;

/// <summary>Lets a trail grow only while its object is low and slow enough.</summary>
[Stored]
public sealed partial class CheckVaildOfTrailMove : Behaviour
{
    public TrailRenderer? trail;
    public float maxSpeed, maxHeight;

    Vector3 _previousPosition;
    bool _hasPrevious;

    protected override void OnCreate()
    {
        if (trail != null) trail.emitting = false;
    }

    protected override void OnUpdate()
    {
        if (trail == null) return;
        Vector3 position = transform.position, before = _previousPosition;
        _previousPosition = position;
        if (!_hasPrevious)
        {
            _hasPrevious = true;
            return;
        }
        float curSpeed = Vector3.Distance(before, position) / Time.deltaTime;
        bool isLow = position.y < maxHeight;
        if (!trail.emitting) trail.emitting = isLow && curSpeed < maxSpeed;
        else if (curSpeed >= maxSpeed) EndTrail();
        else trail.emitting = isLow;
    }

    /// <summary>Checks the speed again, because the object can also move after OnUpdate, for example by a tween or a timeline.</summary>
    protected override void OnLateUpdate()
    {
        if (trail == null || !trail.emitting || !_hasPrevious) return;
        if (Vector3.Distance(_previousPosition, transform.position) / Time.deltaTime >= maxSpeed) EndTrail();
    }

    void EndTrail()
    {
        trail!.emitting = false;
        trail.Clear();
    }
}
