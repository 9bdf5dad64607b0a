using Engine;
using Engine.Events;

namespace Norq;

/// <summary>Calls scripts when an animator enters, updates or leaves a state.</summary>
[Stored]
public sealed partial class AnimatorStateCallbackBinder : AnimatorStateBehaviour
{
    public EngineEvent<Animator, AnimatorStateInfo, int>? enterCallback { get; set; } = new();
    public EngineEvent<Animator, AnimatorStateInfo, int>? updateCallback { get; set; } = new();
    public EngineEvent<Animator, AnimatorStateInfo, int>? exitCallback { get; set; } = new();

    protected override void OnEnter(Animator animator, AnimatorStateInfo info, int layer) => enterCallback?.Invoke(animator, info, layer);
    protected override void OnUpdate(Animator animator, AnimatorStateInfo info, int layer) => updateCallback?.Invoke(animator, info, layer);
    protected override void OnExit(Animator animator, AnimatorStateInfo info, int layer) => exitCallback?.Invoke(animator, info, layer);
}

/// <summary>Plays a sound when an animator enters a state, with the audio source on the animator's object.</summary>
[Stored]
public sealed partial class AnimatorStatePlaySound : AnimatorStateBehaviour
{
    public AudioClip? audioClip;

    protected override void OnEnter(Animator animator, AnimatorStateInfo info, int layer)
    {
        if (animator.GetComponent<AudioSource>() is not { } source) return;
        source.clip = audioClip;
        source.Play();
    }
}
