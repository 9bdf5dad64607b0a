using System.Collections.Generic;
using Engine;
using Engine.Playables;

namespace Rig;

/// <summary>
/// Makes the camera on its object show the virtual camera with the highest priority, and blends the views when this changes.
/// Timelines can choose another virtual camera.
/// </summary>
[Stored]
public sealed partial class Brain : Behaviour
{
    static readonly RunList<Brain> s_running = new();

    /// <summary>Seconds that a blend from one view to another takes, unless a timeline controls it.</summary>
    public float blendTime = 2;

    /// <summary>The virtual cameras that timelines have chosen.</summary>
    readonly List<Choice> _choices = [];
    Camera? _camera;
    VirtualCameraBase? _active;
    Blend? _blend;
    CameraState _shown;
    /// <summary>Whether the shown view is a mix of two virtual cameras that a timeline has chosen.</summary>
    bool _isMixed;
    /// <summary>Horizontal angle in degrees between the two views that a timeline mixes, see <see cref="CameraState.Lerp"/>.</summary>
    float _turn;
    /// <summary>Local transform of the camera's object before the view was applied to it, and after that.</summary>
    (Vector3 position, Quaternion rotation) _ownPose, _shownPose;

    /// <summary>The virtual camera that is shown, or to which the view blends; null if there is none.</summary>
    public VirtualCameraBase? ActiveVirtualCamera => _active is { isDestroyed: true } ? null : _active;

    /// <summary>Whether the view is changing from one virtual camera to another.</summary>
    public bool IsBlending => _blend is { isRunning: true } || _isMixed;

    /// <summary>Chooses the virtual camera to show, regardless of the cameras' priorities. Null removes the caller's choice.</summary>
    /// <param name="by">The caller. It can only replace or remove its own choice.</param>
    /// <param name="before">The virtual camera from which the view blends; null for no blend.</param>
    /// <param name="progress">Progress of this blend, from 0 to 1.</param>
    /// <param name="director">
    /// The director that plays the caller's timeline.
    /// If several timelines choose a virtual camera, the one whose director has the highest priority wins.
    /// </param>
    internal void Choose(
        object by, VirtualCameraBase? camera, VirtualCameraBase? before = null, float progress = 1, PlayableDirector? director = null)
    {
        int index = _choices.Count - 1;
        while (index >= 0 && _choices[index].By != by) index--;
        if (camera is null)
        {
            if (index >= 0) _choices.RemoveAt(index);
            return;
        }
        var choice = new Choice(by, camera, before, progress, director);
        if (index >= 0) _choices[index] = choice;
        else _choices.Add(choice);
    }

    protected override void OnCreate() => _camera = GetComponent<Camera>();
    protected override void OnEnable() => s_running.Add(this);

    protected override void OnDisable()
    {
        s_running.Remove(this);
        _choices.Clear();
        _active = null;
        _blend = null;
        _isMixed = false;
    }

    /// <summary>Updates all enabled brains for one frame.</summary>
    internal static void AdvanceAll()
    {
        s_running.Run(static brain => brain.Advance(Time.deltaTime));
        Storyboard.CleanUnused();
    }

    internal static void ResetAll()
    {
        s_running.Clear();
        VirtualCameraBase.ResetAll();
        Storyboard.ResetAll();
    }

    void Advance(float seconds)
    {
        if (_camera == null) return;
        Choice chosen = default;
        foreach (Choice choice in _choices)
            if (choice.Priority.CompareTo(chosen.Priority) >= 0) chosen = choice;
        bool isChosen = chosen.Camera is { isDestroyed: false };
        VirtualCameraBase? next = isChosen ? chosen.Camera : VirtualCameraBase.FindFirst();
        if (next is null)
        {
            _active = null;
            _blend = null;
            _isMixed = false;
            return;
        }
        if (isChosen && chosen.Director is { isUnscaled: true }) seconds = Time.unscaledDeltaTime;
        if (!_isMixed || !ReferenceEquals(next, _active)) _turn = 0;
        // A view that a timeline chooses is shown immediately. When the timeline ends, the view blends back.
        if (isChosen) _blend = null;
        else if (_active is not null && !ReferenceEquals(next, _active))
            _blend = new Blend(_isMixed ? null : _active, _shown, _blend, blendTime);
        _active = next;
        next.lastLiveFrame = Time.frameCount;
        // Restores the object's own position, unless a script has changed it since the last frame.
        // Without this, virtual cameras on this object or its children would move with the view.
        if (_shownPose.position.Equals(transform.localPosition)) transform.localPosition = _ownPose.position;
        // Also restores the object's own rotation, unless a script has changed it.
        // Normalising doesn't count as a change, because it happens when a script writes back the rotation that it has read.
        Quaternion rotation = transform.localRotation;
        if (rotation.Equals(_shownPose.rotation) || rotation.Equals(_shownPose.rotation.normalized))
            transform.localRotation = _ownPose.rotation;
        CameraState state = next.UpdateView(_camera!, seconds);
        _isMixed = isChosen && chosen is { Before.isDestroyed: false, Progress: < 1 };
        if (_isMixed) state = CameraState.Lerp(chosen.Before!.UpdateView(_camera!, seconds), state, Blend.Ease(chosen.Progress), ref _turn);
        if (_blend is { isRunning: true }) state = _blend.Apply(_camera!, state, seconds);
        _ownPose = LocalPose;
        Show(state);
        _shownPose = LocalPose;
    }

    (Vector3, Quaternion) LocalPose => (transform.localPosition, transform.localRotation);

    void Show(in CameraState state)
    {
        _shown = state;
        transform.SetPositionAndRotation(state.correctedPosition, state.correctedOrientation);
        _camera!.nearClipPlane = state.lens.nearClipPlane;
        _camera.farClipPlane = state.lens.farClipPlane;
        if (_camera.orthographic) _camera.orthographicSize = state.lens.orthographicSize;
        else _camera.fieldOfView = state.lens.fieldOfView;
    }

    readonly record struct Choice(
        object By, VirtualCameraBase Camera, VirtualCameraBase? Before, float Progress, PlayableDirector? Director)
    {
        public (int, long) Priority => Director?.priority ?? default;
    }
}
