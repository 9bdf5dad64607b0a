using System;
using Engine;

namespace Norq.Pack;

/// <summary>Makes the start screen's sound: waves that rise and fall, and a bell on a buoy.</summary>
static class DuskSound
{
    const double SECONDS = 16, SWELL = 5.333;

    public static AudioClip Make()
    {
        var tape = new Tape(SECONDS, isLoop: true);
        // Each wave consists of many short rustles, and rises faster than it fades.
        for (int i = 0; i < 200; i++)
        {
            double at = i * SECONDS / 200, wave = at % SWELL / SWELL, height = wave < 0.3 ? wave / 0.3 : (1 - wave) / 0.7;
            tape.Rustle(at, 260 + 420 * height + i * 37 % 90, 0.03 + 0.3 * height * height, 0.16, width: 0.9, side: 0.6 * Math.Sin(i * 0.7));
        }
        foreach ((double at, double volume) in ((double, double)[])[(2.1, 0.05), (2.9, 0.03), (9.4, 0.045), (10.5, 0.025)])
        {
            tape.Strike(at, 740, volume, 1.6, side: 0.5);
            tape.Strike(at, 1980, volume * 0.4, 0.7, side: 0.5);
        }
        tape.AddReverb(0.15f, 1.2);
        return tape.Finish("Surf", 0.35f);
    }
}
