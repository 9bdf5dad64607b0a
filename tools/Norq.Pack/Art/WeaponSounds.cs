using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Makes the sounds of the tin soldiers' weapons and hits: wood, tin and glass, nothing that sounds like a real war.</summary>
static class WeaponSounds
{
    public static IEnumerable<(string name, Object asset)> Make()
    {
        yield return ("Shots", MakeShots());
        yield return ("Tin", MakeTin());
        yield return ("Beam", MakeBeam());
        yield return ("Hiss", MakeHiss());
        yield return ("Rockets", MakeRockets());
        yield return ("Burst", MakeBurst());
        yield return ("Firefly", MakeFirefly());
        yield return ("Chime", MakeChime());
        yield return ("Bow", MakeBow());
        yield return ("Stick", MakeStick());
    }

    /// <summary>Three popping corks in quick succession.</summary>
    static AudioClip MakeShots()
    {
        var tape = new Tape(0.7);
        for (int i = 0; i < 3; i++)
        {
            tape.Rustle(i * 0.09, 1500, 0.9, ring: 0.012);
            tape.Rustle(i * 0.09, 420, 0.7, ring: 0.035);
            tape.Strike(i * 0.09, 150 - i * 8, 0.8, ring: 0.05, attack: 0.001, bend: 2.6);
        }
        tape.AddReverb(0.12f, 0.6);
        return tape.Finish("Shots", 0.6f);
    }

    /// <summary>A hit on a tin body.</summary>
    static AudioClip MakeTin()
    {
        var tape = new Tape(0.5);
        foreach ((double tone, double volume) in (ReadOnlySpan<(double, double)>)[(1310, 0.5), (2190, 0.4), (3470, 0.25), (5230, 0.1)])
            tape.Strike(0, tone, volume, ring: 90 / tone, attack: 0.0006);
        tape.Rustle(0, 2600, 0.4, ring: 0.006);
        return tape.Finish("Tin", 0.4f);
    }

    /// <summary>A beam of light, which sounds like a wet finger on the rims of glasses.</summary>
    static AudioClip MakeBeam()
    {
        var tape = new Tape(1.6);
        (double tone, double side)[] tones = [(659.3, -0.3), (662.1, 0.3), (987.8, 0), (1318.5, -0.2), (1975.5, 0.2)];
        foreach ((double tone, double side) in tones) tape.Strike(0, tone, 300 / tone, ring: 0.45, attack: 0.12, side: side);
        tape.AddReverb(0.25f, 1.2);
        return tape.Finish("Beam", 0.45f);
    }

    /// <summary>The beam's hit, which sounds like a drop of water on a hot stove.</summary>
    static AudioClip MakeHiss()
    {
        var tape = new Tape(0.6);
        tape.Rustle(0, 4200, 0.6, ring: 0.12, width: 0.9);
        tape.Strike(0, 1975.5, 0.25, ring: 0.2, attack: 0.002);
        return tape.Finish("Hiss", 0.3f);
    }

    /// <summary>Rockets: five matches are struck, and the rockets that they light fly off.</summary>
    static AudioClip MakeRockets()
    {
        var tape = new Tape(0.95);
        for (int i = 0; i < 5; i++)
        {
            double at = i * 0.035;
            tape.Rustle(at, 2400 - i * 150, 0.5, ring: 0.03, width: 1);
            tape.Rustle(at + 0.03, 900 + i * 130, 0.6, ring: 0.22, width: 0.7, side: (i - 2) * 0.3);
        }
        tape.Strike(0, 190, 0.5, ring: 0.3, attack: 0.03, bend: 0.5);
        return tape.Finish("Rockets", 0.5f);
    }

    /// <summary>A rocket's hit, which sounds like a paper bag that bursts over a drum.</summary>
    static AudioClip MakeBurst()
    {
        var tape = new Tape(0.9);
        foreach ((double at, double volume) in (ReadOnlySpan<(double, double)>)[(0, 1), (0.05, 0.6), (0.11, 0.4)])
        {
            tape.Rustle(at, 700, volume, ring: 0.05, width: 1);
            tape.Strike(at, 74, volume, ring: 0.16, attack: 0.002, bend: 1.9);
        }
        for (int i = 0; i < 9; i++) tape.Rustle(0.15 + i * 0.045, 3000 + i % 3 * 700, 0.09, ring: 0.02); // scraps of paper come down
        tape.AddReverb(0.15f, 0.8);
        return tape.Finish("Burst", 0.65f);
    }

    /// <summary>The flight of a firefly: a small whistle that rises, with a flutter.</summary>
    static AudioClip MakeFirefly()
    {
        var tape = new Tape(0.9);
        for (int i = 0; i < 8; i++)
        {
            double tone = 520 * Math.Pow(2, i / 7.0), volume = 0.5 - i * 0.035;
            tape.Strike(i * 0.07, tone, volume, ring: 0.07, attack: 0.012, bend: 0.93, side: i % 2 - 0.5);
        }
        tape.AddReverb(0.2f, 0.9);
        return tape.Finish("Firefly", 0.4f);
    }

    static AudioClip MakeChime()
    {
        var tape = new Tape(0.95);
        double at = 0;
        foreach (double tone in (ReadOnlySpan<double>)[1046.5, 1318.5, 1568, 2093])
        {
            tape.Strike(at, tone, 0.5, ring: 0.28, attack: 0.001);
            tape.Strike(at, tone * 2.76, 0.12, ring: 0.08, attack: 0.001);
            at += 0.045;
        }
        tape.AddReverb(0.2f, 1);
        return tape.Finish("Chime", 0.45f);
    }

    /// <summary>The string is drawn for half a second, then released.</summary>
    static AudioClip MakeBow()
    {
        var tape = new Tape(0.8);
        for (int i = 0; i < 5; i++) tape.Rustle(0.1 + i * 0.07, 500 + i * 60, 0.06, ring: 0.02);
        tape.Strike(0.5, 165, 0.8, ring: 0.06, attack: 0.001, bend: 1.25);
        tape.Strike(0.5, 332, 0.3, ring: 0.04, attack: 0.001, bend: 1.2);
        tape.Rustle(0.51, 2600, 0.25, ring: 0.07, width: 0.8);
        return tape.Finish("Bow", 0.35f);
    }

    /// <summary>An arrow hits a wooden stand.</summary>
    static AudioClip MakeStick()
    {
        var tape = new Tape(0.3);
        tape.Strike(0, 290, 0.8, ring: 0.03, attack: 0.0008);
        tape.Strike(0, 780, 0.35, ring: 0.015, attack: 0.0006);
        tape.Rustle(0, 1700, 0.4, ring: 0.006);
        return tape.Finish("Stick", 0.35f);
    }
}
