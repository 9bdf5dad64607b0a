using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Rig;

namespace Norq;

// Timelines, animators and virtual cameras.
public static partial class LuaExtensions
{
    /// <summary>Returns the length in seconds of the first clip whose name contains the text; 0 if there is none.</summary>
    public static float GetAnimationLenByName(Animator animator, string? name)
    {
        foreach (AnimationClip clip in animator.runtimeAnimatorController?.animationClips ?? [])
            if (clip.name.Contains(name!, StringComparison.Ordinal)) return clip.length;
        return 0;
    }

    public static AnimatorStateBehaviour[] GetAnimatorAllBehaviours(Animator animator) => animator.behaviours;

    public static void SetPlayableSpeed(PlayableDirector director, float speed) => director.playableGraph.SetSpeed(speed);

    /// <summary>Binds another object to a track. The new object must have the same type as the one that is bound now.</summary>
    /// <param name="index">Index of the track, from 0.</param>
    public static void SetBinding(PlayableDirector director, int index, Engine.Object? target)
    {
        if (director.playableAsset is not TimelineAsset timeline) return;
        if (timeline.GetOutputTrack(index) is not { } track)
        {
            Log.Warning("LuaExtensions", "Index out of timeLine's tracks range!");
            return;
        }
        if (target == null) throw new ArgumentNullException(nameof(target));
        Engine.Object bound = director.GetGenericBinding(track)
            ?? throw new InvalidOperationException($"The track \"{track.name}\" of {director.name} is not bound to anything");
        if (bound.GetType() == target!.GetType()) director.SetGenericBinding(track, target);
        else Log.Warning("LuaExtensions", $"Target track's binding type is \"{bound.GetType().Name}\",but you gave a \"{target.GetType().Name}\" object");
    }

    /// <summary>
    /// Sets the callback for the events in the director's timeline. It takes effect when a director next starts this timeline.
    /// </summary>
    /// <param name="monitor">
    /// Receives the bound transform, the event's label, its data, and the duration of its clip in seconds. For an
    /// <see cref="EventListTrackClip"/>, the last value is the time since the clip's start. Null removes the callback.
    /// </param>
    public static void SetTimelineEventTrackMonitor(PlayableDirector? director, Action<Transform?, string?, string?, double>? monitor)
    {
        if (director == null || director!.playableAsset is not TimelineAsset timeline) return;
        foreach (TimelineTrack track in timeline.tracks)
            if (track is EventTrack events) events.SetMonitor(monitor);
    }

    /// <summary>Binds all camera tracks of the director's timeline to this brain, which then shows their virtual cameras.</summary>
    public static void BindingRigBrain(PlayableDirector director, Brain? brain)
    {
        if (director.playableAsset is not TimelineAsset timeline) throw new InvalidOperationException($"{director.name} has no timeline");
        foreach (TimelineTrack track in timeline.tracks)
            if (track is CameraTrack) director.SetGenericBinding(track, brain);
    }

    /// <summary>Shakes the map's active virtual camera. Returns false if there is none, or if it has no RigCameraEffects.</summary>
    public static bool RigTryShake(float amplitude, float duration) => Framework.Camera.Shake(amplitude, duration);

    /// <summary>Gives the virtual camera the position, rotation, field of view and clip planes of the camera.</summary>
    public static void SyncVirtualCamera(Camera camera, VirtualCamera virtualCamera)
    {
        virtualCamera.lens.fieldOfView = camera.fieldOfView;
        virtualCamera.lens.nearClipPlane = camera.nearClipPlane;
        virtualCamera.lens.farClipPlane = camera.farClipPlane;
        virtualCamera.transform.SetPositionAndRotation(camera.transform.position, camera.transform.rotation);
    }
}
