using Engine;

namespace Norq;

/// <summary>Keeps a trail from being drawn across the land when its object comes back, or jumps.</summary>
[Stored]
public sealed partial class TrailRendererResetHelper : Behaviour
{
    /// <summary>Faster is a jump. 0 is no limit.</summary>
    public float maxSpeed;
    /// <summary>Frames that the trail stays hidden after its object has come back.</summary>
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

    /// <summary>Timelines, tweens and most scripts move it only after its own update.</summary>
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
