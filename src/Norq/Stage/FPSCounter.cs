using Engine;

namespace Norq;

/// <summary>Measures how many frames a second are drawn.</summary>
[Stored]
public sealed partial class FPSCounter : Engine.Behaviour
{
    public int frameRange = 60;

    public float GetAverageFPS() => 0;
}
