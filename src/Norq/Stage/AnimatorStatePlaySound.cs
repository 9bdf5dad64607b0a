using Engine;

namespace Norq;

/// <summary>Is heard when an animator comes to a state.</summary>
[Stored]
public sealed partial class AnimatorStatePlaySound : AnimatorStateBehaviour
{
    public AudioClip? audioClip;
}
