/*
 * Holds an event each for entering, updating and leaving an animator state, created up front so
 * that listeners can be added at once.
 */
using Engine;
using Engine.Events;

namespace Norq;

/// <summary>Tells scripts of an animator's state.</summary>
[Stored]
public sealed partial class AnimatorStateCallbackBinder : AnimatorStateBehaviour
{
    public EngineEvent<Animator, AnimatorStateInfo, int>? enterCallback { get; set; } = new();
    public EngineEvent<Animator, AnimatorStateInfo, int>? updateCallback { get; set; } = new();
    public EngineEvent<Animator, AnimatorStateInfo, int>? exitCallback { get; set; } = new();
}
