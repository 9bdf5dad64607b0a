using Engine;

namespace Norq;

/// <summary>Music and sounds.</summary>
public sealed partial class AudioSystem : Behaviour, IGlobalSystem
{
    public static AudioSystem? Instance { get; private set; }

    public void OnInitialize() => Instance = this;
}
