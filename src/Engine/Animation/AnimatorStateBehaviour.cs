namespace Engine;

/// <summary>Receives callbacks from the animator state that it belongs to. Every animator has its own copy.</summary>
[Stored]
public abstract partial class AnimatorStateBehaviour : DataAsset
{
    protected internal virtual void OnEnter(Animator animator, AnimatorStateInfo info, int layer) { }
    protected internal virtual void OnUpdate(Animator animator, AnimatorStateInfo info, int layer) { }
    protected internal virtual void OnExit(Animator animator, AnimatorStateInfo info, int layer) { }
}
