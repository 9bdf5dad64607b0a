using Engine;

namespace Norq;

/// <summary>An audio clip that authors attach to an object, for scripts to play.</summary>
[Stored]
public sealed partial class AudioReference : Behaviour
{
    public AudioClip? value;
    public float volume = 1;
}
