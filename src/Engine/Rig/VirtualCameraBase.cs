using System.Collections.Generic;
using Engine;

namespace Rig;

/// <summary>
/// A view that a camera can show.
/// Usually, the enabled virtual camera with the highest priority is shown, and among equals the one that was enabled last.
/// </summary>
[Stored]
public abstract partial class VirtualCameraBase : Behaviour
{
    static readonly List<VirtualCameraBase> s_all = [];
    static int s_lastOrder;

    public int m_Priority = 10;

    readonly List<Extension> _extensions = [];
    int _order, _frame = -1;
    CameraState _state;
    /// <summary>Whether the camera was enabled when its view was last calculated. Timelines can also show a disabled camera.</summary>
    bool _wasEnabled;
    /// <summary>
    /// The last frame in which this was a brain's <see cref="Brain.ActiveVirtualCamera"/>. During a blend, that is only the camera to which
    /// the view changes.
    /// </summary>
    internal int lastLiveFrame = -1;

    public int Priority { get => m_Priority; set => m_Priority = value; }

    /// <summary>The view as it was last calculated.</summary>
    public CameraState state => _state;

    /// <summary>Adds an extension, which is applied after those added before. Extensions on the camera's object add themselves.</summary>
    public void AddExtension(Extension? extension)
    {
        // Removes destroyed extensions, because only extensions on the camera's own object remove themselves.
        _extensions.RemoveAll(static extension => extension == null);
        if (extension != null && !_extensions.Contains(extension)) _extensions.Add(extension);
    }

    public void RemoveExtension(Extension? extension)
    {
        if (extension is not null && _extensions.Remove(extension)) extension.Forget(this);
    }

    /// <summary>Gives the camera precedence over all others of its priority.</summary>
    public void MoveToTopOfPrioritySubqueue() => _order = ++s_lastOrder;

    protected override void OnEnable()
    {
        s_all.Add(this);
        // When the active virtual camera is disabled and enabled again, it moves to its target immediately, without damping.
        if (_wasEnabled && lastLiveFrame >= Time.frameCount - 1) _frame = -1;
        MoveToTopOfPrioritySubqueue();
    }

    protected override void OnDisable() => s_all.Remove(this);

    protected override void OnDestroy()
    {
        while (_extensions.Count > 0) RemoveExtension(_extensions[^1]);
    }

    /// <summary>Returns the camera to show, or null if none is enabled.</summary>
    internal static VirtualCameraBase? FindFirst()
    {
        VirtualCameraBase? first = null;
        foreach (VirtualCameraBase camera in s_all)
            if (first is null || camera.m_Priority > first.m_Priority
                || camera.m_Priority == first.m_Priority && camera._order > first._order)
                first = camera;
        return first;
    }

    internal static void ResetAll() => s_all.Clear();

    /// <summary>Returns the view in this frame, which is calculated only once.</summary>
    /// <param name="seconds">Time since the last frame. If negative, the view restarts, without any damping.</param>
    internal ref readonly CameraState UpdateView(Camera camera, float seconds)
    {
        if (_frame == Time.frameCount) return ref _state;
        if (_frame != Time.frameCount - 1)
        {
            seconds = -1;
            // Timelines can use virtual cameras on inactive objects. Extensions there may not be in _extensions yet, because they only add
            // themselves when they are enabled.
            if (!isActiveAndEnabled)
                foreach (Extension extension in GetComponents<Extension>()) AddExtension(extension);
        }
        _wasEnabled = isActiveAndEnabled;
        _frame = Time.frameCount;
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

    /// <summary>Applies the camera's own changes in a stage, such as following its target in <see cref="Stage.Body"/>.</summary>
    protected abstract void Step(Stage stage, ref CameraState state, float seconds);

    /// <summary>
    /// Returns the fraction of a distance that is left after some seconds of damped movement: 1 % after the damping time.
    /// </summary>
    /// <param name="seconds">If negative, the movement isn't damped, and the result is 0.</param>
    public static float Left(float damping, float seconds) => damping > 0 && seconds >= 0 ? System.MathF.Exp(-4.6f * seconds / damping) : 0;
}
