using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Makes the demo game's music, general sounds and mixer.</summary>
static class TableSounds
{
    // Seconds per beat.
    const double BEAT = 60 / 76.0;
    const int BARS = 16;

    // The waltz's chords in MIDI note numbers. Each lasts two bars.
    static readonly int[][] s_chords =
    [
        [43, 59, 62, 66], [40, 55, 59, 62], [36, 52, 55, 59], [38, 54, 57, 60],
        [43, 59, 62, 66], [47, 54, 57, 62], [36, 52, 55, 62], [38, 55, 57, 60],
    ];

    // The waltz's melody: for each note, the beat at which it starts, and its MIDI note number.
    static readonly (double beat, int note)[] s_melody =
    [
        (0, 71), (2, 74), (3, 76), (6, 74), (7.5, 71), (9, 67), (12, 67), (13.5, 64), (15, 67), (18, 69), (20, 71), (21, 69),
        (24, 71), (26, 74), (27, 79), (30, 78), (31.5, 74), (33, 71), (36, 76), (37.5, 74), (39, 72), (40.5, 67), (42, 69), (43, 71), (44, 69),
    ];

    public static IEnumerable<(string name, Object asset)> Make()
    {
        yield return ("Music", MakeMusic());
        yield return ("Click", MakeClick());
        yield return ("Step", MakeStep());
        yield return ("Bell", MakeBell());
        yield return ("Drums", MakeDrums());
        AudioMixer mixer = MakeMixer();
        yield return ("Mixer", mixer);
        yield return ("Effects", mixer.FindGroup("Effects")!);
    }

    static AudioClip MakeMusic()
    {
        var tape = new Tape(BARS * 3 * BEAT, isLoop: true);
        for (int bar = 0; bar < BARS; bar++)
        {
            int[] chord = s_chords[bar / 2];
            double at = bar * 3 * BEAT;
            Strike(tape, at, bar % 2 == 0 ? chord[0] : chord[0] + 7, 0.5, ring: 0.4, side: -0.1);
            for (int n = 1; n < 4; n++)
            {
                double beat = n == 1 ? 1 : n == 2 ? 1.5 : 2, volume = 0.16 + 0.03 * (bar * 5 % 3);
                Strike(tape, at + beat * BEAT + 0.006 * (bar * n % 3), chord[(n + bar % 2) % 3 + 1], volume, side: 0.35 * (n - 2));
            }
            if (bar % 2 == 0)
                for (int n = 1; n < 4; n++) // a soft chord that swells under the mallets
                    tape.Strike(at, Frequency(chord[n]), 0.075, ring: 2.2, attack: 1.4, side: 0.4 * (2 - n));
        }
        foreach ((double beat, int note) in s_melody) Strike(tape, beat * BEAT + 0.008, note, 0.42, ring: 1.1, side: 0.15);
        tape.AddReverb(0.2f, 1.8);
        return tape.Finish("Music", 0.6f, isStereo: true);
    }

    static AudioClip MakeClick()
    {
        var tape = new Tape(0.35);
        Strike(tape, 0, 79, 1, ring: 0.35);
        tape.AddReverb(0.08f, 0.4);
        return tape.Finish("Click", 0.5f);
    }

    /// <summary>The steps of three toy soldiers, not quite at the same time.</summary>
    static AudioClip MakeStep()
    {
        var tape = new Tape(0.16);
        foreach ((double at, double tone) in (ReadOnlySpan<(double, double)>)[(0, 610), (0.013, 740), (0.031, 560)])
        {
            tape.Strike(at, tone, 0.3, ring: 0.018, attack: 0.0008);
            tape.Rustle(at, tone * 3, 0.25, ring: 0.008);
        }
        tape.AddReverb(0.1f, 0.3);
        return tape.Finish("Step", 0.5f);
    }

    /// <summary>A small ship's bell. Its overtones are inharmonic, and the low ones ring longest.</summary>
    static AudioClip MakeBell()
    {
        var tape = new Tape(2.6);
        (double ratio, double volume, double ring)[] tones =
            [(0.5, 0.3, 0.8), (1, 0.5, 0.7), (1.19, 0.25, 0.5), (2.01, 0.35, 0.35), (3.02, 0.2, 0.2), (5.4, 0.1, 0.06)];
        foreach ((double ratio, double volume, double ring) in tones)
            tape.Strike(0, 880 * ratio, volume, ring, attack: 0.001);
        tape.AddReverb(0.2f, 1);
        return tape.Finish("Bell", 0.5f);
    }

    static AudioClip MakeDrums()
    {
        const double EIGHTH = 0.25;
        var tape = new Tape(EIGHTH * 16, isLoop: true);
        ReadOnlySpan<double> strokes = [1, 0, 0, 0.4, 0.7, 0, 0.35, 0, 0.9, 0, 0.3, 0.45, 0.75, 0, 0.5, 0.3];
        for (int i = 0; i < strokes.Length; i++)
        {
            if (strokes[i] == 0) continue;
            double skin = i % 4 == 0 ? 68 : 84;
            tape.Strike(i * EIGHTH, skin, strokes[i], ring: 0.2, attack: 0.003, bend: 1.6);
            tape.Strike(i * EIGHTH, skin * 1.59, strokes[i] * 0.35, ring: 0.09, attack: 0.002, bend: 1.3);
            tape.Rustle(i * EIGHTH, 240, strokes[i] * 0.3, ring: 0.03);
        }
        tape.AddReverb(0.15f, 0.9);
        return tape.Finish("Drums", 0.7f);
    }

    static AudioMixer MakeMixer()
    {
        AudioMixerGroup Group(string path, AudioMixerGroup? parent = null) =>
            new() { path = path, parent = parent, parameter = path[(path.LastIndexOf('/') + 1)..] + "Volume" };
        AudioMixerGroup master = Group("Master");
        // "Mood" is the parent group of "Master/Music", although that path doesn't contain it. Snapshots change the volume of "Mood",
        // because the volume of "Master/Music" itself is set by the player.
        var mood = new AudioMixerGroup { path = "Master/Mood", parent = master };
        return new AudioMixer
        {
            name = "Mixer",
            groups = [master, mood, Group("Master/Music", mood), Group("Master/Effects", master), Group("Master/Interface", master)],
            snapshots = [new() { name = "Calm", volumes = [0, 0, 0, 0, 0] }, new() { name = "Battle", volumes = [0, -9, 0, 0, 0] }],
        };
    }

    /// <summary>
    /// Adds the sound of a wooden bar that is struck with a soft mallet. Its overtones are high and fade quickly. Low notes ring longer.
    /// </summary>
    static void Strike(Tape tape, double at, int note, double volume, double ring = 0.55, double side = 0)
    {
        double frequency = Frequency(note);
        ring *= Math.Sqrt(300 / frequency);
        tape.Strike(at, frequency, volume, ring, side: side);
        tape.Strike(at, frequency * 3.97, volume * 0.16, ring * 0.16, attack: 0.002, side: side);
        tape.Strike(at, frequency * 9.3, volume * 0.03, ring * 0.04, attack: 0.001, side: side);
    }

    static double Frequency(int note) => 440 * Math.Pow(2, (note - 69) / 12.0);
}
