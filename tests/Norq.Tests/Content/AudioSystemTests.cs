/*
 * Plays generated tones through an AudioSystem in a test engine and checks what is heard, which
 * archive assets stay loaded and what Lua scripts get back. Run prepares the systems and hands
 * each test the audio system and a mixer group. Tests then alternate calls with TestEngine.Frame,
 * since a change of volume can only be measured in the output of a later frame. Peak reads that
 * output; the generated tones peak at 0.5, so a lone sound measures half its effective volume. For
 * clips in bundles, Open fills temporary content folders and Loaded condenses the archive's
 * statistics into names and owner counts.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Text.RegularExpressions;
using Engine;
using Norq.Archive;
using Norq.Lua;
using Norq.Tests.Bindings;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Content;

/// <summary>Checks the output of the audio system, usually in steps of an eighth of a second.</summary>
public class AudioSystemTests
{
    /// <summary>
    /// Multiples of an eighth are exact in binary floating point, so times like 0.5 or 2.125 are
    /// reached without rounding errors. Peak reads back exactly this length, so a frame that is to
    /// be measured must last one step.
    /// </summary>
    const float STEP = 0.125f;

    [Fact]
    public void Copies_of_a_clip_are_softer_while_earlier_ones_play() => Run((audio, music) =>
    {
        // The audible part is shorter than a step, so an earlier copy is silent by the time a
        // later one is measured, while its clip keeps running for two seconds.
        AudioClip burst = Burst(2);
        float full = 0;
        // Pairs a start time with the expected volume relative to the first sound. At 1 second two
        // copies are running, hence 0.7 * 0.7 = 0.49.
        foreach ((float time, float volume) in new[] { (0, 1), (0.5f, 0.7f), (1, 0.49f), (2.125f, 1) })
        {
            while (Time.unscaledTime < time) TestEngine.Frame(STEP);
            Assert.True(audio.PlayOneShot(music, burst));
            TestEngine.Frame(STEP);
            if (time == 0) full = Peak();
            Assert.Equal(volume, Peak() / full, 0.01f);
        }
        Assert.Equal(0.5f, full, 0.01f);

        // Three sounds already play this clip. Each of them multiplies the volume of a new sound by 0.7.
        Handle entry = audio.Create(null);
        Assert.Equal(2, audio.Play(entry, burst, loop: false));
        TestEngine.Frame(STEP);
        // 0.7 * 0.7 * 0.7 = 0.343, so sounds started through an entry are softened by running
        // one-shot sounds too.
        Assert.Equal(0.343f, Peak() / full, 0.01f);
        while (Time.unscaledTime < 6) TestEngine.Frame(STEP);
        // The last copy started at 2.25 and ended at 4.25, so only the volume argument still
        // lowers the sound.
        audio.PlayOneShot(music, burst, 0.5f);
        TestEngine.Frame(STEP);
        Assert.Equal(0.5f, Peak() / full, 0.01f);
    });

    [Fact]
    public void Entries_fade_in_and_out_even_while_the_game_is_paused() => Run((audio, music) =>
    {
        Time.timeScale = 0;
        Handle entry = audio.Create(music);
        // The tone's peak of 0.5 times the volume of 0.5 gives a final peak of 0.25, reached after
        // two seconds or 16 steps.
        audio.Play(entry, Tone(1), loop: true, fadeInDuration: 2, volume: 0.5f);
        float[] rise = [.. Enumerable.Range(0, 20).Select(_ => PeakAfterStep())];
        Assert.Equal(0.125f, rise[7], 0.02f); // after one of the two seconds of fading in
        Assert.Equal([0.25f, 0.25f], rise[18..].Select(static peak => MathF.Round(peak, 2)));

        audio.Stop(entry);
        // The first step after Stop is left unchecked; silence is required from the second one on.
        PeakAfterStep();
        Assert.Equal(0, PeakAfterStep());
        audio.Resume(entry);
        // Full volume in the very first step shows that Resume does not repeat the fade.
        Assert.Equal(0.25f, PeakAfterStep(), 0.01f);

        audio.Remove(entry, 1);
        // A removed entry refuses new clips at once, even though its old sound still fades for a
        // second. The result 0 stands for no clip started.
        Assert.Equal(0, audio.Play(entry, Tone(1), loop: true));
        float[] fall = [.. Enumerable.Range(0, 10).Select(_ => PeakAfterStep())];
        // The fifth step begins half a second into the fade, when half of 0.25 is left. The tenth
        // lies beyond its end.
        Assert.Equal(0.125f, fall[4], 0.02f);
        Assert.Equal(0, fall[9]);
        Handle next = audio.Create(music);
        Assert.Single(audio.GetComponentsInChildren<AudioSource>()); // the audio source of the removed sound is reused
        audio.Remove(next, 0);
    });

    [Fact]
    public void Clips_from_the_archive_are_released_when_they_end() => Run((audio, music) =>
    {
        // Must come before Open, which writes its bundles to the path that ContentFolders
        // redirects.
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open(("drum", Tone(0.5f)), ("song", Tone(3)), ("mixer", new AudioMixer { groups = [music] }));

        audio.PlayOneShot(music, "drum");
        // This frame lasts as long as the whole drum clip, which is still loaded afterwards and is
        // released during the next frame.
        TestEngine.Frame(0.5f);
        Assert.Equal("drum1", Loaded(archive));
        TestEngine.Frame(STEP);
        Assert.Equal("", Loaded(archive));

        Handle entry = audio.Create(music);
        Assert.Equal(3, audio.Play(entry, "song", loop: true));
        using (LogLines log = [])
        {
            // The first address does not exist, the second leads to an asset that is not a clip.
            // Both calls return 0, and the asserts after the log check that the song keeps its
            // single owner and stays audible.
            Assert.Equal(0, audio.Play(entry, "nothing", loop: true));
            Assert.Equal(0, audio.Play(entry, "mixer", loop: true));
            Assert.Equal(
                [
                    "[ArchiveSystem] Invalid address nothing.",
                    "Failed to find load audio clip from nothing!", "Failed to find load audio clip from mixer!",
                ], log);
        }
        Assert.Equal("song1", Loaded(archive));
        Assert.Equal(0.5f, PeakAfterStep(), 0.01f);
        // Starting another clip on the same entry releases the previous one immediately, without
        // waiting for a frame.
        Assert.Equal(0.5f, audio.Play(entry, "drum", loop: true));
        Assert.Equal("drum1", Loaded(archive));
        audio.Remove(entry, 0);
        Assert.Equal("", Loaded(archive));
        // The call fails on the missing group, and the drum must not stay loaded because of it.
        Assert.Throws<ArgumentNullException>(() => audio.PlayOneShot(null!, "drum"));
        Assert.Equal("", Loaded(archive));

        audio.Initialize("mixer");
        music = audio.GetAudioMixerGroup("Music")!;
        // The group's path is "Master/Music", so either part of the path finds it.
        Assert.Equal(("Music", music), (music.name, audio.GetAudioMixerGroup("Master")));
        Handle old = audio.Create(music), fading = audio.Create(music);
        audio.Play(old, "song", loop: true);
        audio.Play(fading, "song", loop: true);
        audio.Remove(fading, 5);
        audio.PlayOneShot(music, "drum");
        // An entry that fades out owns its clip until the fade ends, so the song has two owners
        // here.
        Assert.Equal("drum1 mixer1 song2", Loaded(archive));
        while (audio.OnReset() is var reset && reset.MoveNext()) { }
        Assert.Equal("", Loaded(archive));
        // Handles from before the reset are no longer accepted, so this starts nothing.
        Assert.Equal(0, audio.Play(old, "song", loop: true));
        PeakAfterStep();
        Assert.Equal(0, PeakAfterStep());
        Assert.Throws<InvalidOperationException>(() => audio.GetAudioMixerGroup("Music"));
    });

    [Fact]
    public void Frames_with_music_fades_and_short_sounds_leave_no_garbage() => Run((audio, music) =>
    {
        AudioClip tone = Tone(0.5f);
        Handle entry = audio.Create(music);
        audio.Play(entry, Tone(1), loop: true, fadeInDuration: 60);
        // The looping entry and both clips are created outside the measured function, so only the
        // repeated calls and frames count.
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int frame = 0; frame < 100; frame++)
            {
                audio.PlayOneShot(music, tone, 0.1f);
                TestEngine.Frame();
            }
        }));
    });

    /// <summary>
    /// Each script sees the locals A, clip and music that the test puts in front of it, and its
    /// return values are compared as texts joined by " | ". The cases cover both overloads, with a
    /// clip or an address, as well as removed handles, nil and wrong argument types. Counting
    /// results with select('#') shows that PlayOneShot returns nothing when given an address.
    /// </summary>
    [Theory]
    [InlineData("""
        local h = A:Create(nil)
        return A:Play(h, clip, false), A:Play(h, nil, false), E(A.Play, A, h, 5, false), E(A.Play, A, h, clip)
        """,
        "2.0 | 0.0 | bad argument #2 to 'AudioSystem::Play' (AudioClip or String expected, got 5) | "
        + "failed to match arguments of method AudioSystem::Play")]
    [InlineData("""
        local h = A:Create(music)
        A:Remove(h, 0)
        return A:Play(h, clip, true, 1, 0.5), A:Play(h, '12', true)
        """, "0.0 | 0.0")]
    [InlineData("""
        return A:PlayOneShot(music, clip), select('#', A:PlayOneShot(music, '7', 1)),
            E(A.PlayOneShot, A, music, 7), E(A.PlayOneShot, A, music), E(A.PlayOneShot, A, nil, clip) ~= false
        """,
        "true | 0 | bad argument #2 to 'AudioSystem::PlayOneShot' (String or AudioClip expected, got 7) | "
        + "failed to match arguments of method AudioSystem::PlayOneShot | true")]
    [InlineData("""
        A:SetFloatParam('MusicVolume', -80)
        A:TransitionToSnapshot('Calm', 0)
        A:StopSfx(music)
        return A:GetAudioMixerGroup('Drums'),
            E(A.TransitionToSnapshot, A, 'Storm', 0):match('no snapshot "Storm"'), E(A.StopSfx, A, nil) ~= false
        """, "nil | no snapshot \"Storm\" | true")]
    [InlineData("""
        A:Initialize(nil)
        return E(A.SetFloatParam, A, 'MusicVolume', 0):match('no audio mixer'), E(A.Initialize, A, true), E(A.Initialize, A)
        """,
        "no audio mixer | bad argument #1 to 'AudioSystem::Initialize' (AudioMixer or String expected, got true) | "
        + "failed to match arguments of method AudioSystem::Initialize")]
    [InlineData("""
        local r = Engine.SceneObject('x'):AddComponent(Norq.AudioReference)
        r.value = clip
        r.volume = 0.5
        local same = r.value == clip
        r.value = nil
        return same, r.value, r.volume
        """, "true | nil | 0.5")]
    public void Scripts_get_the_expected_results(string script, string results) => Run((audio, music) =>
    {
        audio.Initialize(new AudioMixer { groups = [music], snapshots = [new() { name = "Calm" }] });
        // The script cannot capture a C# variable, so the clip travels in a component that the
        // script finds by the object's name.
        AudioReference clip = new SceneObject("clip").AddComponent<AudioReference>();
        clip.value = Tone(2);
        Assert.Equal(results, ScriptLines.Eval(ScriptApi.Bind, $"""
            local A = Engine.Object.FindAnyObjectByType(Norq.AudioSystem)
            local clip, music = Engine.SceneObject.Find('clip'):GetComponent(Norq.AudioReference).value, A:GetAudioMixerGroup('Music')
            {ScriptLines.ReturnTexts(script)}
            """));
    });

    /// <summary>
    /// The archive system is initialized before the audio system, and the body runs inside
    /// TestEngine.Run because it needs the engine's clock and audio output. The parameter name
    /// "MusicVolume" is the one that scripts pass to SetFloatParam.
    /// </summary>
    internal static void Run(Action<AudioSystem, AudioMixerGroup> body) => TestEngine.Run(() =>
    {
        new ArchiveSystem().OnInitialize();
        AudioSystem audio = new SceneObject("Globals").AddComponent<AudioSystem>();
        audio.OnInitialize();
        body(audio, new AudioMixerGroup { path = "Master/Music", parameter = "MusicVolume" });
    });

    internal static float PeakAfterStep()
    {
        TestEngine.Frame(STEP);
        return Peak();
    }

    /// <summary>Returns the largest sample of the last step.</summary>
    static float Peak()
    {
        // Covers one STEP of the first channel. After a longer frame only its last eighth of a
        // second would be examined.
        float[] samples = new float[(int)(STEP * AudioDevice.RATE)];
        AudioListener.GetOutputData(samples, 0);
        return samples.Max();
    }

    internal static AudioClip Tone(float seconds) => Make(seconds, seconds);

    /// <summary>
    /// Creates a clip that is silent except for a short sound at its start. While the clip plays, tests can therefore measure the volume of
    /// other sounds.
    /// </summary>
    static AudioClip Burst(float seconds) => Make(seconds, 0.06f);

    /// <summary>
    /// Writes a sine with a period of 120 samples and leaves the rest silent. Sample 30 reaches
    /// 16384, half of the 16-bit range, which gives the peak of 0.5. The audible part must not be
    /// longer than the clip, or the loop would run past the array.
    /// </summary>
    static AudioClip Make(float seconds, float audible)
    {
        short[] samples = new short[(int)(seconds * AudioDevice.RATE)];
        for (int i = 0; i < audible * AudioDevice.RATE; i++) samples[i] = (short)(16384 * MathF.Sin(i * MathF.Tau / 120));
        return AudioClip.FromFile(AudioCodec.EncodeWave(samples, 1, AudioDevice.RATE));
    }

    /// <summary>Opens an archive with one bundle per asset.</summary>
    internal static ArchiveSystem Open(params (string name, Engine.Object asset)[] assets)
    {
        BundleSet set = new();
        foreach ((string name, Engine.Object asset) in assets) set.Add(ContentFolders.HashOf(name), name, asset);
        SortedDictionary<ulong, StoredBundle> bundles = set.Write();

        ArchiveAddressableManifestItem[] names = [.. assets.Select(static item => new ArchiveAddressableManifestItem
        {
            archive = ContentFolders.HashOf(item.name), address = item.name, addressable = item.name, aliase = "",
        })];
        // The bundles are looked up by the hash of the asset's name, so their sorted order does
        // not matter. Each file is written here because its manifest entry needs the final size
        // and checksum.
        ArchiveManifestItem[] files = [.. assets.Select(item => ContentFolders.Write(
            ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, item.name, bundles[ContentFolders.HashOf(item.name)].Bytes))];
        return ContentFolders.OpenArchive(names, files);
    }

    /// <summary>Returns the assets in use, each with the number of its owners.</summary>
    static string Loaded(ArchiveSystem archive)
    {
        // PrintStats offers its numbers only as log text, so the text is captured and must be a
        // single entry. The pattern accepts one digit for the owners, so it suits counts up to 9.
        // Sorting makes the result independent of the order of printing, as in "drum1 mixer1
        // song2".
        using var log = new LogLines();
        archive.PrintStats();
        return string.Join(" ", Regex.Matches(Assert.Single(log), @"(\w+) +[\d.]+ KBs (\d) Owners")
            .Select(static line => line.Groups[1].Value + line.Groups[2].Value).Order());
    }
}
