using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Rig;

/// <summary>
/// A track for a <see cref="Brain"/>: shows the virtual cameras of its clips.
/// Where two clips overlap, it blends from one view to the other.
/// </summary>
[Stored]
public sealed partial class CameraTrack : TimelineTrack
{
    protected internal override Type target => typeof(Brain);
    protected internal override ClipBehaviour CreateMixer(PlayableGraph graph) => new Mixer();

    sealed class Mixer : ClipBehaviour
    {
        Brain? _brain;

        protected internal override void Process(in Playable playable, Object? bound)
        {
            if (!ReferenceEquals(bound, _brain)) Release();
            if (bound as Brain is not { } brain) return;
            _brain = brain;
            VirtualCameraBase? camera = null, before = null;
            float progress = 1;
            for (int i = 0; i < playable.inputCount; i++)
            {
                Playable clip = playable.GetInput(i);
                if (!clip.isPlaying || clip.behaviour is not Shot { camera: { isDestroyed: false } seen }) continue;
                before = camera;
                camera = seen;
                progress = clip.fadeIn;
            }
            brain.Choose(this, camera, before, progress, playable.graph.director);
        }

        protected internal override void OnEnd() => Release();

        void Release()
        {
            if (_brain != null) _brain.Choose(this, null);
        }
    }

    /// <summary>The runtime instance of a clip on this track, with the virtual camera that the clip shows.</summary>
    internal sealed class Shot(VirtualCameraBase? camera, string? name) : ClipBehaviour
    {
        public VirtualCameraBase? camera { get; } = camera;

        protected internal override void OnPlay(in Playable playable)
        {
            if (camera is null && name is { Length: > 0 })
                playable.track.Warn(playable.graph.director!, $"there is no virtual camera \"{name}\" among its references");
        }
    }
}

[Stored]
public sealed partial class CameraTrackClip : PlayableAsset
{
    public ExposedReference camera;

    protected internal override ClipBehaviour CreateBehaviour(PlayableGraph graph) =>
        new CameraTrack.Shot(graph.Resolve<VirtualCameraBase>(camera), camera.name);
}
