using System.Collections.Generic;
using Engine;
using Engine.Playables;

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

    /// <summary>What timelines want to be shown.</summary>
    readonly List<Choice> _choices = [];
    Camera? _camera;
    VirtualCameraBase? _active;
    Blend? _blend;
    CameraState _shown;
    /// <summary>What is shown lies between two that a timeline chose.</summary>
    bool _isMixed;
    /// <summary>Degrees round from the one of these into the other.</summary>
    float _turn;
    /// <summary>Where the camera's object stood by itself, and where it was put to show a view.</summary>
    (Vector3 position, Quaternion rotation) _own, _put;

    /// <summary>The one that is shown, null for none.</summary>
    public VirtualCameraBase? ActiveVirtualCamera => _active is { isDestroyed: true } ? null : _active;

    /// <summary>Whether one view is on its way into another.</summary>
    public bool IsBlending => _blend is { isRunning: true } || _isMixed;

    /// <summary>Shows this one whatever the priorities are, until it is null again.</summary>
    /// <param name="by">Takes back only what it chose itself.</param>
    /// <param name="before">The one from which it takes over.</param>
    /// <param name="share">How far it has.</param>
    /// <param name="director">Where several choose, the one that has the last word counts. They move in its time.</param>
    internal void Choose(object by, VirtualCameraBase? camera, VirtualCameraBase? before = null, float share = 1, PlayableDirector? director = null)
    {
        int place = _choices.Count - 1;
        while (place >= 0 && _choices[place].By != by) place--;
        if (camera is null)
        {
            if (place >= 0) _choices.RemoveAt(place);
            return;
        }
        var choice = new Choice(by, camera, before, share, director);
        if (place >= 0) _choices[place] = choice;
        else _choices.Add(choice);
    }

    protected override void OnCreate() => _camera = GetComponent<Camera>();
    protected override void OnEnable() => s_running.Add(this);

    protected override void OnDisable()
    {
        s_running.Remove(this);
        _choices.Clear();
        (_active, _blend, _isMixed) = (null, null, false);
    }

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll()
    {
        s_running.Run(static brain => brain.Advance(Time.deltaTime));
        Storyboard.CleanOthers();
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
            if (choice.Turn.CompareTo(chosen.Turn) >= 0) chosen = choice;
        bool isChosen = chosen.Camera is { isDestroyed: false };
        VirtualCameraBase? next = isChosen ? chosen.Camera : VirtualCameraBase.FindFirst();
        if (next is null)
        {
            (_active, _blend, _isMixed) = (null, null, false);
            return;
        }
        if (isChosen && chosen.Director is { isUnscaled: true }) seconds = Time.unscaledDeltaTime;
        if (!_isMixed || !ReferenceEquals(next, _active)) _turn = 0;
        // What a timeline begins is there at once; where it ends the view glides back.
        if (isChosen) _blend = null;
        else if (_active is not null && !ReferenceEquals(next, _active))
            _blend = new Blend(_isMixed ? null : _active, _shown, _blend, blendTime);
        _active = next;
        next.lastLiveFrame = Time.frameCount;
        // A virtual camera may stand on this object or below it, and isn't carried along by what is shown. Scripts may move it meanwhile.
        if (_put.position.Equals(transform.localPosition)) transform.localPosition = _own.position;
        // Those that zoom put back the rotation that they found, which normalizes it once more.
        Quaternion rotation = transform.localRotation;
        if (rotation.Equals(_put.rotation) || rotation.Equals(_put.rotation.normalized)) transform.localRotation = _own.rotation;
        CameraState state = next.Look(_camera!, seconds);
        _isMixed = isChosen && chosen is { Before.isDestroyed: false, Share: < 1 };
        if (_isMixed) state = CameraState.Lerp(chosen.Before!.Look(_camera!, seconds), state, Blend.Ease(chosen.Share), ref _turn);
        if (_blend is { isRunning: true }) state = _blend.Apply(_camera!, state, seconds);
        _own = LocalPose;
        Show(state);
        _put = LocalPose;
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

    readonly record struct Choice(object By, VirtualCameraBase Camera, VirtualCameraBase? Before, float Share, PlayableDirector? Director)
    {
        public (int, long) Turn => Director?.turn ?? default;
    }
}
