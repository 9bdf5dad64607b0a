/*
 * Checks the engine's sound by what comes out of the mixer: tests start tones of known amplitude,
 * advance the engine with TestEngine.Frame, and compare the samples or the spectrum read from
 * AudioListener with calculated values. Play and Tone build the input, and Loudness reduces the
 * output to one number. Loudness itself advances the sound by 0.2 seconds, so the number and order
 * of its calls are part of each test's timeline. Most bodies run inside TestEngine.Run and share
 * static state such as AudioListener.volume and AudioListener.pause. Near the end, further tests
 * cover decoding of files and output through a device.
 */
using System;
using System.IO;
using System.Linq;
using System.Text;
using System.Threading;
using SDL;
using Xunit;

namespace Engine.Tests;

/// <summary>Measures the sound that the engine mixes.</summary>
public class SoundTests
{
    /// <summary>
    /// Samples per second of one channel, so an array of RATE / 10 holds a tenth of a second. The
    /// test that expects 480 Hz waves to be 100 samples long relies on a rate of 48000.
    /// </summary>
    const int RATE = AudioDevice.RATE;
    /// <summary>Half the amplitude, in decibels.</summary>
    const float HALF = -6.0206f;

    [Fact]
    public void Volumes_of_source_group_and_listener_multiply() => TestEngine.Run(() =>
    {
        AudioMixerGroup master = new() { path = "Master" }, music = new() { path = "Master/Music", parent = master, parameter = "MusicVolume" };
        // A snapshot's volumes are in decibels and in the order of the groups: HALF belongs to
        // master and 0 to music.
        AudioMixer mixer = new() { groups = [master, music], snapshots = [new() { name = "Quiet", volumes = [HALF, 0] }] };
        AudioSource source = Play(Tone(440, 4));
        float full = Loudness(0);
        Assert.Equal(full, Loudness(1), 3);
        // The root mean square of a sine wave is its amplitude divided by the square root of 2:
        // 0.5 / 1.4142 = 0.3535. Many tests below use this number for one Tone at full volume.
        Assert.Equal(0.3535f, full, 0.001f);

        // Divides by the loudness measured at the start, so that the expected values are plain
        // products of the volumes, for example source 0.5 * music 0.5 * listener 0.5 = 0.125.
        void AssertVolume(float expected) => Assert.Equal(expected, Loudness(0) / full, 0.002f);
        source.volume = 0.5f;
        AssertVolume(0.5f);
        source.group = music;
        mixer.SetFloat("MusicVolume", HALF);
        AssertVolume(0.25f);
        AudioListener.volume = 0.5f;
        AssertVolume(0.125f);
        AudioListener.volume = 1;
        mixer.TransitionTo(mixer.FindSnapshot("Quiet")!, 0); // halves the master volume, but keeps the music's, which a script has set
        AssertVolume(0.125f);
        AudioListener.pause = true;
        AssertVolume(0);
        AudioListener.pause = false;
        AssertVolume(0.125f);
        source.Stop();
        TestEngine.Frame();
        AssertVolume(0);
    });

    /// <summary>
    /// The gain must fall linearly over the 2 seconds: 1 - 0.5 / 2 = 0.75, then 1 - 1.5 / 2 = 0.25.
    /// A fade that is even in decibels would already be at -20 dB, a gain of 0.1, after half a
    /// second. The time scale of 0 proves that the fade doesn't follow the game's time.
    /// </summary>
    [Fact]
    public void Snapshots_fade_evenly_in_real_time() => TestEngine.Run(() =>
    {
        AudioMixerGroup group = new() { path = "Master" };
        AudioMixer mixer = new() { groups = [group], snapshots = [new() { name = "Silent", volumes = [-80] }] };
        Time.timeScale = 0;
        mixer.TransitionTo(mixer.FindSnapshot("Silent")!, 2);
        TestEngine.Frame(0.5f);
        Assert.Equal(0.75f, group.gain, 3);
        TestEngine.Frame(1);
        Assert.Equal(0.25f, group.gain, 3);
        // Goes half a second beyond the end of the fade. The gain must then be exactly 0, although
        // -80 dB would be 0.0001 if it were converted literally.
        TestEngine.Frame(1);
        Assert.Equal(0, group.gain);
    });

    [Fact]
    public void A_clip_ends_or_loops() => TestEngine.Run(() =>
    {
        AudioSource once = Play(Tone(480, 0.5f)), always = Play(Tone(480, 0.5f), loop: true);
        TestEngine.Frame(0.25f);
        Assert.True(once.isPlaying && always.isPlaying);
        // Now 0.75 seconds have passed, more than the clip's 0.5, so only the looping source may
        // still play.
        TestEngine.Frame(0.5f);
        TestEngine.Frame();
        Assert.False(once.isPlaying);
        Assert.True(always.isPlaying);
        TestEngine.Frame(0.25f);
        float[] samples = new float[RATE / 4];
        AudioListener.GetOutputData(samples, 0);
        // The clip consists of whole waves, which are 100 samples long. They continue without a gap when the clip starts again.
        Assert.Equal(0.5f, samples.Max(), 3);
        // Compares each sample with the one a whole wave earlier. A gap or a jump where the clip
        // starts again would make the two differ.
        for (int i = 100; i < samples.Length; i++) Assert.Equal(samples[i - 100], samples[i], 0.001f);
        always.loop = false;
        TestEngine.Frame(1);
        TestEngine.Frame();
        Assert.False(always.isPlaying);
    });

    /// <summary>
    /// The clip lasts only 4 seconds, so it would have ended if the sound had advanced by the full
    /// length of the long frame.
    /// </summary>
    [Fact]
    public void Sounds_continue_after_a_frame_that_took_hours() => TestEngine.Run(() =>
    {
        AudioSource source = Play(Tone(440, 4));
        TestEngine.Frame(8 * 3600);
        TestEngine.Frame();
        Assert.True(source.isPlaying);
    });

    /// <summary>
    /// Starts eight clicks during the pause and one more just before it ends, with no frame in
    /// between. The result must be the loudness of a single tone; if just one earlier click were
    /// heard in step with the last, it would be twice as much.
    /// </summary>
    [Fact]
    public void Short_sounds_of_a_pause_are_not_played_together_after_it() => TestEngine.Run(() =>
    {
        AudioSource source = new SceneObject().AddComponent<AudioSource>();
        AudioClip click = Tone(440, 1);
        AudioListener.pause = true;
        for (int i = 0; i < 4; i++)
        {
            source.PlayOneShot(click);
            AudioSource.PlayAt(click, Vector3.zero);
            TestEngine.Frame();
        }
        source.PlayOneShot(click); // the click sound of the button that ends the pause
        AudioListener.pause = false;
        Assert.Equal(0.3535f, Loudness(0), 0.002f);
    });

    [Fact]
    public void A_sound_can_be_played_after_a_delay() => TestEngine.Run(() =>
    {
        Tweener.delayedSound(Tone(440, 4), Vector3.zero, 0.5f)!.setDelay(0.3f);
        // Loudness advances by 0.2 seconds, which is still within the delay of 0.3. The next frame
        // and measurement reach 0.6 seconds, so the last tenth of a second lies wholly after the
        // start.
        Assert.Equal(0, Loudness(0));
        TestEngine.Frame(0.2f);
        Assert.InRange(Loudness(0), 0.1f, 0.2f);
    });

    [Fact]
    public void A_pause_begins_and_ends_without_a_click() => TestEngine.Run(() =>
    {
        Play(Tone(100, 4));
        float[] samples = new float[RATE / 10];
        foreach (bool isPaused in (bool[])[true, false])
        {
            // At 100 Hz a wave takes 0.01 seconds, so 0.1025 seconds are ten and a quarter waves.
            // A sudden cut there would be a jump of about 0.5.
            TestEngine.Frame(0.1025f); // so that the pause begins at the peak of a wave
            AudioListener.pause = isPaused;
            TestEngine.Frame(0.05f);
            AudioListener.GetOutputData(samples, 0);
            // The tone alone changes by at most 0.5 * 2π * 100 / 48000 = 0.0065 per sample. The
            // limit of 0.02 leaves room for a short fade, but not for a cut.
            for (int i = 1; i < samples.Length; i++) Assert.InRange(samples[i] - samples[i - 1], -0.02f, 0.02f);
        }
    });

    [Fact]
    public void A_voice_can_start_within_a_sound_and_reports_its_playback_time() => TestEngine.Run(() =>
    {
        // Three seconds in two channels. The first half of the array, 1.5 seconds, stays 0, and
        // 8192 of 32768 gives the constant 0.25.
        short[] samples = new short[3 * RATE * 2];
        samples.AsSpan(samples.Length / 2).Fill(8192); // silence, then a constant value
        var voice = new AudioVoice { gain = 1, pitch = 1 };
        voice.Play(new AudioSamples(samples, 2, RATE), 1.4);
        // Playback goes from 1.4 to 1.6 seconds, and Loudness measures the last tenth, from 1.5
        // on, where the constant begins. A start at the wrong place would mix silence into the
        // result.
        Assert.Equal(0.25f, Loudness(0), 0.01f);
        Assert.Equal(1.6, voice.position, 0.05);
        // A start beyond the end of the 3 seconds must end the voice instead of failing.
        voice.Play(new AudioSamples(samples, 2, RATE), 99);
        TestEngine.Frame();
        Assert.False(voice.isPlaying);
        voice.Stop();
    });

    [Fact]
    public void Short_sounds_overlap_and_stop_with_their_source() => TestEngine.Run(() =>
    {
        AudioSource source = new SceneObject().AddComponent<AudioSource>();
        AudioClip low = Tone(300, 4), high = Tone(3000, 4);
        source.PlayOneShot(low);
        source.PlayOneShot(high, 0.5f);
        TestEngine.Frame(0.5f);
        float[] spectrum = new float[1024];
        AudioListener.GetSpectrumData(spectrum, 0, SpectrumWindow.BlackmanHarris);
        // The 1024 values span the frequencies from 0 to RATE / 2, about 23.4 Hz each: 300 Hz is
        // at index 13, 1500 at 64 and 3000 at 128. Nothing plays at 1500 Hz, so that value shows
        // that the two tones stay separate.
        float StrengthAt(float frequency) => spectrum[(int)MathF.Round(frequency / (RATE / 2f) * 1024)];
        Assert.Equal(0.5f, StrengthAt(3000) / StrengthAt(300), 1);
        Assert.InRange(StrengthAt(1500), 0, 0.001f);
        source.enabled = false;
        Assert.Equal(0, Loudness(0));
    });

    [Fact]
    public void A_positioned_sound_depends_on_direction_and_distance() => TestEngine.Run(() =>
    {
        AudioListener listener = new SceneObject().AddComponent<AudioListener>();
        AudioSource source = Play(Tone(440, 30));
        source.isPlaced = true;
        source.transform.position = new Vector3(4, 0, 0);
        float right = Loudness(1);
        Assert.True(right > Loudness(0) * 3, "The source is on the right");
        source.transform.position = new Vector3(8, 0, 0);
        // Twice the distance, 8 instead of 4, must halve the loudness.
        Assert.Equal(0.5f, Loudness(1) / right, 2);
        listener.transform.eulerAngles = new Vector3(0, 180, 0);
        Assert.True(Loudness(0) > Loudness(1) * 3, "The listener has turned round");
        // Puts the listener at the same x as the source and without rotation, so the source is
        // straight ahead and both channels must be equal.
        listener.transform.SetPositionAndRotation(new Vector3(8, 0, -4), Quaternion.identity);
        Assert.Equal(Loudness(0), Loudness(1), 3);
    });

    [Fact]
    public void Positioned_sounds_with_two_channels_are_as_loud_as_with_one() => TestEngine.Run(() =>
    {
        float MeasureLoudness(int channels)
        {
            AudioSource source = new SceneObject().AddComponent<AudioSource>();
            source.transform.position = Vector3.right;
            (source.clip, source.isPlaced) = (Tone(440, 1, channels), true);
            source.Play();
            float loudness = Loudness(1);
            source.Stop();
            return loudness;
        }
        float one = MeasureLoudness(1);
        Assert.Equal(one, MeasureLoudness(2), 0.002f);

        // A stream, such as the sound of a video, is as loud as a clip.
        AudioSource screen = new SceneObject().AddComponent<AudioSource>();
        (screen.transform.position, screen.isPlaced) = (Vector3.right, true);
        var samples = new float[RATE];
        // The same sine wave as Tone makes, as floating-point samples of amplitude 0.5, so that
        // the loudness can be compared with that of the clip.
        for (int i = 0; i < RATE; i++) samples[i] = 0.5f * MathF.Sin(i * 440f / RATE % 1 * MathF.Tau);
        AudioStream stream = new(RATE, 1);
        stream.Write(samples, 1);
        Sounds.Start(stream, screen);
        Assert.Equal(one, Loudness(1), 0.002f);
    });

    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    public void A_sound_may_become_positioned_while_it_plays(int channels) => TestEngine.Run(() =>
    {
        AudioSource source = new SceneObject().AddComponent<AudioSource>();
        source.transform.position = Vector3.right;
        source.clip = Tone(440, 1, channels);
        // Starts the clip again with one setting of isPlaced, changes to the other after 0.3
        // seconds and measures from 0.4 to 0.5. What counts is the setting at the end, so each
        // pair below shares its second argument.
        float MeasureLoudness(bool first, bool then)
        {
            source.isPlaced = first;
            source.Play();
            TestEngine.Frame(0.3f);
            source.isPlaced = then;
            return Loudness(1);
        }
        Assert.Equal(MeasureLoudness(true, true), MeasureLoudness(false, true), 0.002f);
        Assert.Equal(MeasureLoudness(false, false), MeasureLoudness(true, false), 0.002f);
        // The last measurement ended 0.5 seconds into the clip of 1 second, so 0.6 more pass its
        // end. Had the change at 0.3 restarted it, only 0.8 seconds would have been played.
        TestEngine.Frame(0.6f);
        TestEngine.Frame();
        Assert.False(source.isPlaying); // changing isPlaced didn't restart the clip, so it has ended by now
    });

    /// <summary>
    /// The 300 sounds are soft for two different reasons, a low volume or a great distance, and
    /// both must count when the voices are given out. The music at 0.01 and the tone of 5000 Hz at
    /// full volume must keep their places.
    /// </summary>
    [Theory]
    [InlineData(0.002f, 0)]
    [InlineData(1, 500)]
    public void The_loudest_sounds_play_if_there_are_too_many(float volume, float distance) => TestEngine.Run(() =>
    {
        AudioSource source = new SceneObject().AddComponent<AudioSource>(), music = Play(Tone(440, 30));
        (source.isPlaced, source.transform.position) = (true, new Vector3(0, 0, distance));
        music.volume = 0.01f;
        TestEngine.Frame();
        AudioClip noise = Tone(2000, 30);
        for (int i = 0; i < 300; i++) source.PlayOneShot(noise, volume);
        AudioSource.PlayAt(Tone(5000, 30), Vector3.zero);
        TestEngine.Frame(0.5f);
        float[] spectrum = new float[1024];
        AudioListener.GetSpectrumData(spectrum, 0, SpectrumWindow.Hanning);
        // The tone of 5000 Hz is at index 5000 / 24000 * 1024 = 213.
        Assert.InRange(spectrum[213], 0.1f, 1);
        Assert.True(music.isPlaying);

        AudioSource next = new SceneObject().AddComponent<AudioSource>();
        (next.clip, next.volume) = (noise, 0); // starts silent, to be faded in
        next.Play();
        Assert.True(next.isPlaying);
    });

    [Fact]
    public void The_softest_of_too_many_looping_sounds_waits() => TestEngine.Run(() =>
    {
        AudioSource hum = Play(Tone(440, 1), loop: true);
        hum.volume = 0.5f;
        AudioClip silence = Tone(0, 1);
        // With the hum these are 96 looping sounds. The silent clips play at volume 1 and the hum
        // at 0.5, so the hum is the softest by its volume, though it is the only one with audible
        // samples.
        for (int i = 1; i < 96; i++) Play(silence, loop: true);
        AudioSource other = new SceneObject().AddComponent<AudioSource>();
        TestEngine.Frame(0.25f);
        other.PlayOneShot(Tone(1000, 0.5f));
        // Only the short sound is heard, since with the hum the result would be 0.395. The hum
        // still reports that it is playing while it waits.
        Assert.Equal((0.3535f, true), (Loudness(0), hum.isPlaying), Near);
        TestEngine.Frame(0.5f);
        // The short sound of 0.5 seconds is over after 0.7, and the hum is back at 0.5 * 0.3535 =
        // 0.1768.
        Assert.Equal((0.1768f, true), (Loudness(0), hum.isPlaying), Near);
        other.PlayOneShot(Tone(1000, 0.5f));
        hum.Stop(); // the hum is stopped while it waits for a free voice
        TestEngine.Frame(1);
        Assert.Equal((0, false), (Loudness(0), hum.isPlaying), Near);

        static bool Near((float loudness, bool isPlaying) a, (float loudness, bool isPlaying) b) =>
            MathF.Abs(a.loudness - b.loudness) < 0.002f && a.isPlaying == b.isPlaying;
    });

    [Fact]
    public void Several_short_sounds_play_however_many_sounds_are_looping() => TestEngine.Run(() =>
    {
        AudioClip silence = Tone(0, 1);
        for (int i = 0; i < 96; i++) Play(silence, loop: true).volume = 0.1f;
        AudioSource other = new SceneObject().AddComponent<AudioSource>();
        TestEngine.Frame();
        other.PlayOneShot(Tone(440, 1));
        other.PlayOneShot(Tone(3000, 1), 0.5f);
        // Tones of different frequencies add by their squares: √(0.3535² + 0.1768²) = 0.3953. The
        // result would be lower if either sound had no voice.
        Assert.Equal(0.3953f, Loudness(0), 0.002f); // both sounds together; the first one alone has 0.3535
    });

    [Fact]
    public void A_looping_sound_starts_when_a_voice_is_free() => TestEngine.Run(() =>
    {
        AudioClip silence = Tone(0, 0.5f);
        for (int i = 0; i < 96; i++) Play(silence);
        AudioSource music = Play(Tone(440, 1), loop: true);
        // The 96 silent sounds occupy the voices, so the music is inaudible but counts as playing.
        // They last 0.5 seconds and don't loop, which frees voices before the second measurement.
        Assert.Equal((0, true), (Loudness(0), music.isPlaying));
        TestEngine.Frame(0.5f);
        Assert.Equal(0.3535f, Loudness(0), 0.002f);
    });

    [Fact]
    public void Steady_sound_makes_no_garbage() => TestEngine.Run(() =>
    {
        // Alternates between positioned and plain sources, so that both ways of mixing are
        // measured. The array for the spectrum is created outside the measured part, as it would
        // count as garbage itself.
        for (int i = 0; i < 20; i++) Play(Tone(200 + i * 50, 2), loop: true).isPlaced = i % 2 == 0;
        new SceneObject().AddComponent<AudioListener>();
        float[] spectrum = new float[256];
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 20; i++)
            {
                Sounds.Advance();
                AudioListener.GetSpectrumData(spectrum, 0, SpectrumWindow.Blackman);
            }
        }));
    });

    [Fact]
    public void Sounds_are_stored_and_end_when_their_clip_is_unloaded() => TestEngine.Run(() =>
    {
        BundleSet set = new();
        set.Add(5, "tone", Tone(440, 2));
        using TempFolder folder = new();
        File.WriteAllBytes(folder["5"], set.Write()[5].Bytes);
        Bundle bundle = Bundle.Load(folder["5"]);
        AudioClip clip = bundle.LoadAsset<AudioClip>("tone")!;
        // The length must survive both storing in a bundle and copying with Instantiate.
        Assert.Equal((2, 2), (clip.length, Object.Instantiate(clip)!.length));
        AudioSource source = Play(clip);
        Assert.InRange(Loudness(0), 0.1f, 1);
        bundle.Unload();
        Assert.False(source.isPlaying);
        Assert.Equal(0, Loudness(0));
    });

    /// <summary>
    /// A negative number of bits stands for floating-point samples. Four values are written
    /// whatever the number of channels, and the expected count of 4 shows that samples.count
    /// includes the samples of all channels.
    /// </summary>
    [Theory]
    [InlineData(8, 1), InlineData(16, 2), InlineData(24, 1), InlineData(32, 2), InlineData(-32, 1)]
    public void Wave_files_of_all_usual_formats_are_read(int bits, int channels)
    {
        bool isFloat = bits < 0;
        bits = Math.Abs(bits);
        using MemoryStream file = new();
        using BinaryWriter writer = new(file);
        // An unknown chunk comes before the format. Its length of 3 is odd, so a padding byte
        // follows that the length doesn't include; a reader that doesn't skip it misses "fmt ".
        writer.Write("RIFF\0\0\0\0WAVEnote\x03\0\0\0odd\0fmt \x10\0\0\0"u8);
        writer.Write((short)(isFloat ? 3 : 1));
        writer.Write((short)channels);
        writer.Write(22050);
        // The bytes per second and, below, the bytes per sample block are left 0, so the decoder
        // has to manage with the channels and bits alone.
        writer.Write(0);
        writer.Write((short)0);
        writer.Write((short)bits);
        writer.Write("data"u8);
        writer.Write(uint.MaxValue); // like programs that don't know the length when they start to write
        // Samples of 8 bits are unsigned with 128 as zero, so 0.5 becomes 192. The other integer
        // formats take the highest bytes of a 32-bit number, which are the last ones in
        // little-endian order: 0.5 in 16 bits becomes 16384.
        foreach (float value in (float[])[0, 0.5f, -0.5f, -1])
            if (isFloat) writer.Write(value);
            else if (bits == 8) writer.Write((byte)(value * 128 + 128));
            else writer.Write(BitConverter.GetBytes((int)(value * int.MaxValue)).AsSpan(4 - bits / 8));
        AudioSamples samples = AudioCodec.Decode(file.ToArray());
        Assert.Equal((4, channels, 22050), (samples.count, samples.channels, samples.rate));
        short[] expected = [0, 16384, -16384, -32768];
        for (int i = 0; i < 4; i++) Assert.InRange(samples.ready[i], expected[i] - 1, expected[i] + 1);
    }

    [Fact]
    public void Compressed_music_plays_completely() => TestEngine.Run(() =>
    {
        AudioClip clip = AudioClip.FromFile(File.ReadAllBytes(Path.Combine(Repository.Folder, "tests/Engine.Tests/Sound/Tone.ogg")));
        Assert.Equal(1.5f, clip.length);
        AudioSource source = Play(clip);
        // Waits until the whole clip is decoded. No frame runs meanwhile, and later frames advance
        // the sound by fixed times, so a test that didn't wait would depend on the speed of the
        // decoder.
        Assert.True(SpinWait.SpinUntil(() => clip.samples.ready.Length == clip.samples.count, 5000));
        Assert.Equal(0.3535f, Loudness(0), 0.002f); // a sine wave of half the maximum amplitude
        // Together with Loudness this makes 1.4 of the 1.5 seconds, so the source must still play.
        // The next 0.2 seconds pass the end.
        TestEngine.Frame(1.2f);
        Assert.True(source.isPlaying);
        TestEngine.Frame(0.2f);
        TestEngine.Frame();
        Assert.False(source.isPlaying);
    });

    /// <summary>
    /// Latin-1 turns each character into the byte of the same number, so the strings are the exact
    /// contents of the files. The third has data without a format before it, which leaves the
    /// channels at 0.
    /// </summary>
    [Theory]
    [InlineData("", "must be a WAV or an Ogg Vorbis file")]
    [InlineData("OggS and no more", "can't be read")]
    [InlineData("RIFF    WAVEdata\u0004\0\0\0abcd", "0 channels")]
    [InlineData("RIFF    WAVEfmt \u0010\0\0\0\u0001\0\u0006\0\0\u0050\0\0\0\0\0\0\0\0\u0010\0data\u0004\0\0\0abcd", "6 channels")]
    [InlineData("RIFF    WAVEfmt \u0010\0\0\0", "no samples")]
    public void A_bad_file_is_refused_with_the_reason(string file, string reason) =>
        Assert.Contains(reason, Assert.Throws<InvalidDataException>(() => AudioCodec.Decode(Encoding.Latin1.GetBytes(file))).Message);

    [Fact]
    public void A_sound_card_gets_samples_even_while_no_frame_runs() => TestEngine.Run(() =>
    {
        Sounds.Close();
        // The driver has to be chosen while the sound is closed, because SDL reads the hint when
        // it opens the audio. The dummy driver consumes samples without needing a real sound card.
        SDL3.SDL_SetHint(SDL3.SDL_HINT_AUDIO_DRIVER, "dummy");
        Sounds.Open(isSilent: false);
        try
        {
            Assert.True(AudioDevice.hasOutput);
            AudioSource source = Play(Tone(440, 0.2f));
            float[] samples = new float[256];
            // Polls instead of calling Loudness, which would run a frame and so hide a device that
            // gets no samples by itself.
            Assert.True(SpinWait.SpinUntil(() =>
            {
                AudioListener.GetOutputData(samples, 0);
                return samples.AsSpan().ContainsAnyInRange(0.1f, 1);
            }, 5000));
            // These are more sounds than there are voices, so most of them aren't played.
            for (int i = 0; i < 2000; i++) source.PlayOneShot(source.clip!, 0.01f);
            // The source must end without a frame too, even after far more short sounds were
            // requested than can play.
            Assert.True(SpinWait.SpinUntil(() => !source.isPlaying, 5000));
        }
        finally
        {
            // Returns to the silent mode even if an assertion fails, since the other tests advance
            // the sound by frames.
            Sounds.Close();
            Sounds.Open(isSilent: true);
        }
    });

    static AudioSource Play(AudioClip clip, bool loop = false)
    {
        AudioSource source = new SceneObject().AddComponent<AudioSource>();
        (source.clip, source.loop) = (clip, loop);
        source.Play();
        return source;
    }

    /// <summary>Creates a sine wave of half the maximum amplitude.</summary>
    static AudioClip Tone(float frequency, float seconds, int channels = 1)
    {
        short[] samples = new short[(int)(seconds * RATE) * channels];
        // The integer division gives the samples of all channels at one moment the same value. The
        // remainder keeps the angle within one turn, which preserves precision in long clips. A
        // frequency of 0 gives silence that still occupies a voice.
        for (int i = 0; i < samples.Length; i++) samples[i] = (short)(16384 * MathF.Sin(i / channels * (frequency / RATE) % 1 * MathF.Tau));
        return AudioClip.FromFile(AudioCodec.EncodeWave(samples, channels, RATE));
    }

    /// <summary>
    /// Runs a frame, so that earlier changes take effect. Then returns the root mean square of the channel's latest samples.
    /// </summary>
    static float Loudness(int channel)
    {
        // Mixes 0.2 seconds but measures only the last 0.1, so that a change made just before the
        // call has time to settle. Callers must count these 0.2 seconds when a clip is short.
        TestEngine.Frame(0.2f);
        float[] samples = new float[RATE / 10];
        AudioListener.GetOutputData(samples, channel);
        float sum = 0;
        foreach (float sample in samples) sum += sample * sample;
        return MathF.Sqrt(sum / samples.Length);
    }
}
