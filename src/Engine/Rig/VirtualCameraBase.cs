using System.Collections.Generic;
using Engine;

namespace Rig;

/// <summary>
/// A place from where a camera may look.
/// Of those that are on the one with the highest priority is shown, among equals the last to be switched on.
/// </summary>
[Stored]
public abstract partial class VirtualCameraBase : Behaviour
{
    static readonly List<VirtualCameraBase> s_all = [];
    static int s_turns;

    public int m_Priority = 10;

    readonly List<Extension> _extensions = [];
    int _turn, _frame = -1;
    CameraState _state;
    /// <summary>Whether it was on when it saw things last: a timeline also shows one that is off.</summary>
    bool _wasOn;
    /// <summary>The last frame in which it was more than what a blend comes from.</summary>
    internal int lastLiveFrame = -1;

    public int Priority { get => m_Priority; set => m_Priority = value; }

    /// <summary>How it saw things last.</summary>
    public CameraState state => _state;

    /// <summary>They change the view in this order. Those beside the camera come by themselves.</summary>
    public void AddExtension(Extension? extension)
    {
        _extensions.RemoveAll(static extension => extension == null); // those on other objects end without a word
        if (extension != null && !_extensions.Contains(extension)) _extensions.Add(extension);
    }

    public void RemoveExtension(Extension? extension)
    {
        if (extension is not null && _extensions.Remove(extension)) extension.Forget(this);
    }

    /// <summary>Comes before all others of its priority.</summary>
    public void MoveToTopOfPrioritySubqueue() => _turn = ++s_turns;

    protected override void OnEnable()
    {
        s_all.Add(this);
        // Switched off and on at once while it is shown it starts anew. One from which the view still glides goes on.
        if (_wasOn && lastLiveFrame >= Time.frameCount - 1) _frame = -1;
        MoveToTopOfPrioritySubqueue();
    }

    protected override void OnDisable() => s_all.Remove(this);

    protected override void OnDestroy()
    {
        while (_extensions.Count > 0) RemoveExtension(_extensions[^1]);
    }

    /// <summary>Null for none.</summary>
    internal static VirtualCameraBase? FindFirst()
    {
        VirtualCameraBase? first = null;
        foreach (VirtualCameraBase camera in s_all)
            if (first is null || camera.m_Priority > first.m_Priority
                || camera.m_Priority == first.m_Priority && camera._turn > first._turn)
                first = camera;
        return first;
    }

    internal static void ResetAll() => s_all.Clear();

    /// <summary>Its view in this frame, made once.</summary>
    /// <param name="seconds">Since the last frame. Below 0 it starts anew, with nothing to come from.</param>
    internal ref readonly CameraState Look(Camera camera, float seconds)
    {
        if (_frame == Time.frameCount) return ref _state;
        if (_frame != Time.frameCount - 1)
        {
            seconds = -1;
            // A timeline also shows one that is off, with all that stands beside it.
            if (!isActiveAndEnabled)
                foreach (Extension extension in GetComponents<Extension>()) AddExtension(extension);
        }
        (_frame, _wasOn) = (Time.frameCount, isActiveAndEnabled);
        _state = Begin(seconds);
        _state.lens.orthographic = camera.orthographic;
        _state.lens.aspect = camera.aspect;
        for (Stage stage = Stage.Body; stage <= Stage.Finalize; stage++)
        {
            Step(stage, ref _state, seconds);
            foreach (Extension extension in _extensions)
                if (extension != null && extension.enabled && (extension.isActiveAndEnabled || extension.sceneObject == sceneObject))
                    extension.Apply(this, stage, ref _state, seconds);
        }
        return ref _state;
    }

    protected abstract CameraState Begin(float seconds);

    /// <summary>What the camera itself does in a stage.</summary>
    protected abstract void Step(Stage stage, ref CameraState state, float seconds);

    /// <summary>How much of the way is left after so many seconds: a hundredth when the damping time is over.</summary>
    public static float Left(float damping, float seconds) => damping > 0 && seconds >= 0 ? System.MathF.Exp(-4.6f * seconds / damping) : 0;
}
