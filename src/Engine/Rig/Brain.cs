using Engine;

namespace Rig;

/// <summary>
/// Beside a camera: shows through it what the first of the virtual cameras sees, and lets one view glide into the next.
/// A timeline may choose instead.
/// </summary>
[Stored]
public sealed partial class Brain : Behaviour
{
    static readonly RunList<Brain> s_running = new();

    /// <summary>Seconds from one view to another.</summary>
    public float blendTime = 2;

    Camera? _camera;
    VirtualCameraBase? _active, _chosen, _chosenBefore;
    float _chosenShare;
    Blend _blend;
    CameraState _shown;

    /// <summary>The one that is shown, null for none.</summary>
    public VirtualCameraBase? ActiveVirtualCamera => _active is { isDestroyed: true } ? null : _active;

    /// <summary>Whether one view is on its way into another.</summary>
    public bool IsBlending => _blend.isRunning || _chosen is not null && _chosenBefore is not null && _chosenShare < 1;

    /// <summary>Shows this one whatever the priorities are, until it is null again.</summary>
    /// <param name="before">The one from which it takes over.</param>
    /// <param name="share">How far it has.</param>
    public void Choose(VirtualCameraBase? camera, VirtualCameraBase? before = null, float share = 1)
    {
        if (camera is null && _chosen is null) return;
        // What a timeline begins is there at once; where it ends the view glides back.
        if (camera is not null) (_blend, _active) = (default, camera);
        (_chosen, _chosenBefore, _chosenShare) = (camera, before, share);
    }

    protected override void OnCreate() => _camera = GetComponent<Camera>();
    protected override void OnEnable() => s_running.Add(this);

    protected override void OnDisable()
    {
        s_running.Remove(this);
        (_active, _chosen, _blend) = (null, null, default);
    }

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() => s_running.Run(static brain => brain.Advance(Time.deltaTime));

    internal static void ResetAll()
    {
        s_running.Clear();
        VirtualCameraBase.ResetAll();
    }

    void Advance(float seconds)
    {
        if (_camera == null) return;
        VirtualCameraBase? next = _chosen is { isDestroyed: false } ? _chosen : VirtualCameraBase.FindFirst();
        if (next is null)
        {
            _active = null;
            return;
        }
        if (!ReferenceEquals(next, _active))
        {
            if (_active is not null) _blend = Blend.From(_blend.isRunning ? null : _active, _shown, blendTime);
            _active = next;
        }
        CameraState state = next.Look(_camera!, seconds);
        if (_chosen is not null && _chosenBefore is { isDestroyed: false } before && _chosenShare < 1)
            state = CameraState.Lerp(before.Look(_camera!, seconds), state, _chosenShare);
        Show(_blend.isRunning ? _blend.Apply(_camera!, state, seconds) : state);
    }

    void Show(in CameraState state)
    {
        _shown = state;
        transform.SetPositionAndRotation(state.correctedPosition, state.correctedOrientation);
        _camera!.nearClipPlane = state.lens.nearClipPlane;
        _camera.farClipPlane = state.lens.farClipPlane;
        if (_camera.orthographic) _camera.orthographicSize = state.lens.orthographicSize;
        else _camera.fieldOfView = state.lens.fieldOfView;
    }
}
