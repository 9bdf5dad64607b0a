using Engine;

namespace Norq;

/// <summary>Clears a trail when its object is activated or jumps, so that no line is drawn across the map.</summary>
[Stored]
public sealed partial class TrailRendererResetHelper : Behaviour
{
    /// <summary>Speed above which a movement counts as a jump; 0 if no movement does.</summary>
    public float maxSpeed;
    /// <summary>Number of updates during which the trail stays hidden after its object was activated.</summary>
    public int waitFrame;

    TrailRenderer? _trailRenderer;
    Vector3 _lastPosition;
    int _curWaitFrame;

    protected override void OnCreate() => _trailRenderer = GetComponent<TrailRenderer>();

    protected override void OnEnable()
    {
        _curWaitFrame = 0;
        if (_trailRenderer == null) return;
        if (waitFrame > 0) _trailRenderer.enabled = false;
        _trailRenderer.Clear();
    }

    protected override void OnUpdate()
    {
        if (_trailRenderer == null) return;
        if (waitFrame >= 1 && !_trailRenderer.enabled)
        {
            if (_curWaitFrame >= waitFrame) _trailRenderer.enabled = true;
            else _curWaitFrame++;
            return;
        }
        ForgetJump();
    }

    /// <summary>Checks for jumps again, because timelines and tweens move objects after this component's OnUpdate.</summary>
    protected override void OnLateUpdate()
    {
        if (_trailRenderer != null) ForgetJump();
    }

    void ForgetJump()
    {
        Vector3 position = transform.position;
        if (maxSpeed > 0 && Vector3.Distance(_lastPosition, position) / Time.deltaTime > maxSpeed) _trailRenderer!.Clear();
        _lastPosition = position;
    }
}
