using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Rig;

namespace Norq;

// Timelines, animators and virtual cameras.
public static partial class LuaExtensions
{
    /// <summary>Of the first clip whose name contains the text, in seconds; 0 when there is none.</summary>
    public static float GetAnimationLenByName(Animator animator, string? name)
    {
        foreach (AnimationClip clip in animator.runtimeAnimatorController?.animationClips ?? [])
            if (clip.name.Contains(name!, StringComparison.Ordinal)) return clip.length;
        return 0;
    }

    public static AnimatorStateBehaviour[] GetAnimatorAllBehaviours(Animator animator) => animator.behaviours;

    public static void SetPlayableSpeed(PlayableDirector director, float speed) => director.playableGraph.SetSpeed(speed);

    /// <summary>Gives a track another object of the kind that it has.</summary>
    /// <param name="index">From 0.</param>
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
    /// All event tracks of the director's timeline tell it what they pass, from the next playing on.
    /// Directors that share a timeline, as copies do, share who hears it: the bound transform tells them apart.
    /// A timeline from a <see cref="TimelineList"/> is the director's from <see cref="TimelineList.SetAsset(string)"/> on.
    /// </summary>
    /// <param name="monitor">Gets the bound transform, the label, the data and a time; null for nobody.</param>
    public static void SetTimelineEventTrackMonitor(PlayableDirector? director, Action<Transform?, string?, string?, double>? monitor)
    {
        if (director == null || director!.playableAsset is not TimelineAsset timeline) return;
        foreach (TimelineTrack track in timeline.tracks)
            if (track is EventTrack events) events.SetMonitor(monitor);
    }

    /// <summary>Lets a timeline's tracks for cameras lead this one.</summary>
    public static void BindingRigBrain(PlayableDirector director, Brain? brain)
    {
        if (director.playableAsset is not TimelineAsset timeline) throw new InvalidOperationException($"{director.name} has no timeline");
        foreach (TimelineTrack track in timeline.tracks)
            if (track is CameraTrack) director.SetGenericBinding(track, brain);
    }

    /// <summary>Shakes what the map's camera shows. False when that can't shake.</summary>
    public static bool RigTryShake(float amplitude, float duration) => Framework.Camera.Shake(amplitude, duration);

    /// <summary>The virtual camera sees what the camera sees.</summary>
    public static void SyncVirtualCamera(Camera camera, VirtualCamera virtualCamera)
    {
        virtualCamera.lens.fieldOfView = camera.fieldOfView;
        (virtualCamera.lens.nearClipPlane, virtualCamera.lens.farClipPlane) = (camera.nearClipPlane, camera.farClipPlane);
        virtualCamera.transform.SetPositionAndRotation(camera.transform.position, camera.transform.rotation);
    }
}
