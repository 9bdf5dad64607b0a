using System;
using Engine.Playables;

namespace Engine.Timeline;

/// <summary>
/// Plays animation clips on the object to which the track is bound, directly or by one of its components. Can blend overlapping clips.
/// </summary>
[Stored]
public sealed partial class AnimationTrack : TimelineTrack
{
    protected internal override Type target => typeof(Object);

    protected internal override void PutBack(Object bound, Object template)
    {
        if (RootOf(bound) is not { } root || RootOf(template) is not { } templateRoot) return;
        foreach (TimelineClip clip in clips)
        {
            if (clip.asset is not AnimationTrackClip { clip: { isDestroyed: false } played }) continue;
            var binding = new ClipBinding(played, root.sceneObject);
            binding.Refresh();
            binding.ResetTo(new ClipBinding(played, templateRoot.sceneObject));
        }
    }

    internal static Transform? RootOf(Object? bound) => (bound as Component)?.transform ?? (bound as SceneObject)?.transform;
}

[Stored]
public sealed partial class AnimationTrackClip : PlayableAsset
{
    public AnimationClip? clip;

    public override double duration => clip == null ? 0 : clip!.length;
    protected internal override ClipBehaviour? CreateBehaviour(PlayableGraph graph) => clip == null ? null : new Player(clip!);

    sealed class Player(AnimationClip played) : ClipBehaviour
    {
        ClipBinding? _binding;
        Transform? _root;
        readonly ClipMix _mix = new();
        ClipBinding? _mixedWith;
        /// <summary>Time in the clip at the last step. The next step normally calls the events since then.</summary>
        double _time;

        protected internal override void OnPlay(in Playable playable)
        {
            double previousTime = playable.graph.previousTime - playable.start;
            _time = previousTime < 0 ? AnimationClip.BEGINNING : Math.Min(previousTime, playable.time);
        }

        protected internal override void Process(in Playable playable, Object? bound)
        {
            if (Find(playable, bound) is not { } root) return;
            double previousTime = playable.time >= _time ? _time
                : playable.graph.previousTime >= 0 ? playable.time
                : played.loops && played.Wrap(_time) == 0 ? 0 // at its end, a looping clip has already called the events at time 0
                : AnimationClip.BEGINNING;
            _time = playable.time;
            Apply(playable, bound, _binding!);
            played.CallEvents(root.sceneObject, previousTime, _time);
        }

        internal override void ApplySkipped(in Playable playable, Object? bound)
        {
            if (Find(playable, bound) is not null) Apply(_binding!, playable.time);
            OnPause(playable);
        }

        /// <summary>Releases the clip's priority, so that other clips can switch the same objects and components on and off.</summary>
        protected internal override void OnPause(in Playable playable)
        {
            if (_binding is not null) _binding.priority = null;
        }

        Transform? Find(in Playable playable, Object? bound)
        {
            Transform? root = AnimationTrack.RootOf(bound);
            if (root is null) return null;
            if (!ReferenceEquals(root, _root))
            {
                _binding = new ClipBinding(played, root.sceneObject);
                _root = root;
            }
            _binding!.priority = playable.graph.IsPlaying() ? (playable.graph.director!.priority, playable.index) : null;
            return root;
        }

        void Apply(in Playable playable, Object? bound, ClipBinding binding)
        {
            if (playable.fadeOut > 0)
            {
                // During an overlap, the next clip writes the blend of both. At the end of the overlap, this clip writes its last values
                // for targets that the next one doesn't animate.
                if (playable.fadeOut == 1 && playable.next is Player next && next.Find(playable, bound) is not null)
                    next.MixWith(binding).WriteLast(binding.clip.Wrap(_time));
                return;
            }
            float weight = playable.fadeIn;
            if (weight < 1 && playable.previous is Player { _binding: { } previousBinding } previous
                && ReferenceEquals(previous._root, _root))
                MixWith(previousBinding).Apply(previousBinding.clip.Wrap(previous._time), binding.clip.Wrap(_time), weight);
            else Apply(binding, _time);
        }

        ClipMix MixWith(ClipBinding other)
        {
            if (!ReferenceEquals(_mixedWith, other)) _mix.Begin(_mixedWith = other, _binding!);
            return _mix;
        }

        static void Apply(ClipBinding binding, double time)
        {
            binding.Refresh();
            binding.Evaluate(binding.clip.Wrap(time));
            binding.Write();
        }
    }
}
