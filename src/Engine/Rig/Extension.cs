using Engine;

namespace Rig;

/// <summary>The stages in which the view of a virtual camera is calculated.</summary>
public enum Stage
{
    Body, Aim, Noise, Finalize,
}

/// <summary>
/// Changes the view of a virtual camera after each <see cref="Stage"/> of its calculation. Affects the camera on the same object, and all
/// cameras to which code adds it with <see cref="VirtualCameraBase.AddExtension"/>.
/// </summary>
[Stored]
public abstract partial class Extension : Behaviour
{
    protected override void OnEnable() => GetComponent<VirtualCameraBase>()?.AddExtension(this);
    protected override void OnDestroy() => GetComponent<VirtualCameraBase>()?.RemoveExtension(this);

    /// <param name="seconds">Time since the last frame. If negative, changes must apply immediately, without damping.</param>
    protected internal abstract void Apply(VirtualCameraBase camera, Stage stage, ref CameraState state, float seconds);

    /// <summary>Called when a camera is destroyed, or no longer uses this extension.</summary>
    protected internal virtual void Forget(VirtualCameraBase camera) { }
}
