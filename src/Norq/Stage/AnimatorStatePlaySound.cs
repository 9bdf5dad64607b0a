using Engine;

namespace Norq;

/// <summary>Is heard when an animator comes to a state, from the sound source on its object.</summary>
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
