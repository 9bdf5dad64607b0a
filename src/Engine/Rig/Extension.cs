using Engine;

namespace Rig;

/// <summary>The steps in which a virtual camera's view is made.</summary>
public enum Stage
{
    Body, Aim, Noise, Finalize,
}

/// <summary>Changes the view of the virtual camera beside it, after each of the steps.</summary>
[Stored]
public abstract partial class Extension : Behaviour
{
    protected override void OnEnable() => GetComponent<VirtualCameraBase>()?.AddExtension(this);
    protected override void OnDestroy() => GetComponent<VirtualCameraBase>()?.RemoveExtension(this);

    /// <param name="seconds">Since the last frame; below 0 for a view that starts anew.</param>
    protected internal abstract void Apply(VirtualCameraBase camera, Stage stage, ref CameraState state, float seconds);

    /// <summary>A camera has ended or goes on without this.</summary>
    protected internal virtual void Forget(VirtualCameraBase camera) { }
}
