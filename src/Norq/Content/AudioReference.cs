using Engine;

namespace Norq;

/// <summary>A clip that authors put on an object, for scripts to play.</summary>
[Stored]
public sealed partial class AudioReference : Behaviour
{
    public AudioClip? value;
    public float volume = 1;
}
