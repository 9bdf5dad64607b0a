using System;
using Engine;
using Engine.Entities;
using Norq.Utils;
using Xunit;

namespace Norq.Client.Tests;

/// <summary>Plays the demo game with simulated input.</summary>
public class DemoGameTests
{
    static Transform camera => SceneObject.Find("Camera")!.transform;

    static void Wait()
    {
        for (int i = 0; i < 20; i++) TestEngine.Frame(0.1f);
    }

    [Fact]
    public void A_player_can_rotate_the_table_zoom_to_the_land_fire_all_guns_and_change_the_language()
    {
        using var device = new Device(setup: null);
        device.Run(() =>
        {
            Device.Until(() => SceneObject.Find("Menu") is not null && Device.Screen == null);
            Wait();
            CheckMusicVolume();
            CheckFog();
            CheckHouses();
            CheckHarbourEdge();
            float angle = camera.eulerAngles.y, distance = camera.position.magnitude;
            Drag(new Vector2(80, 0));
            Assert.InRange(Maths.DeltaAngle(angle, camera.eulerAngles.y), 8, 30);

            TestInput.Scroll(0, 1);
            Wait();
            Assert.InRange(camera.position.magnitude, distance * 0.4f, distance * 0.95f);
            Assert.Null(SceneObject.Find("Land"));

            TestInput.Scroll(0, 4);
            Wait();
            Assert.Null(SceneObject.Find("Table"));
            float startX = camera.position.x;
            Drag(new Vector2(-200, 0));
            Assert.InRange(camera.position.x, startX + 50, startX + 70);

            CheckPinch();
            CheckGuns();

            Transform menu = SceneObject.Find("Menu")!.transform;
            Press(menu.Find("Open")!);
            Press(menu.Find("Card/Language/cn")!);
            Assert.Equal(("三座灯塔", "cn"), (menu.Find("Title/text")!.GetComponent<Text.RichTextUI>()!.text, Envs.Lan));
        });
    }

    /// <summary>For example, a game may open with a menu that pauses it.</summary>
    [Fact]
    public void The_start_screen_disappears_even_if_the_game_is_paused()
    {
        using var device = new Device(setup: null);
        device.Run(() =>
        {
            Device.Until(() => SceneObject.Find("Menu") is not null);
            Time.timeScale = 0;
            Device.Until(() => Device.Screen == null);
        });
    }

    /// <summary>Battles lower the volume of music. This must also work after the menu has set the volume that the player prefers.</summary>
    static void CheckMusicVolume()
    {
        const int TONE = 12000; // in Hz; so high that other sounds hardly interfere
        short[] samples = new short[AudioDevice.RATE];
        for (int i = 0; i < samples.Length; i++) samples[i] = (short)(16384 * MathF.Sin(i * MathF.Tau * TONE / AudioDevice.RATE));
        AudioSystem audio = AudioSystem.Instance!;
        Handle tone = audio.Create(audio.GetAudioMixerGroup("Master/Music"));
        audio.Play(tone, AudioClip.FromFile(AudioCodec.EncodeWave(samples, 1, AudioDevice.RATE)), loop: true);
        float[] spectrum = new float[1024];
        float Loudness(string snapshot)
        {
            audio.TransitionToSnapshot(snapshot, 0);
            Wait();
            AudioListener.GetSpectrumData(spectrum, 0, SpectrumWindow.Hanning);
            return spectrum[TONE * 2 * spectrum.Length / AudioDevice.RATE];
        }
        Assert.Equal(0.35f, Loudness("Battle") / Loudness("Calm"), 0.02f);
        audio.Remove(tone, 0);
    }

    /// <summary>Fog must also cover the table on which the toy island stands, not only the objects on it.</summary>
    static void CheckFog()
    {
        Sky sky = SceneObject.Find("Table/Sun")!.GetComponent<Sky>()!;
        (sky.fog, sky.fogStart, sky.fogEnd) = (Color.blue, 0, 1);
        TestEngine.Frame();
        Color32 wood = TestEngine.Pixel(10, Window.height / 2);
        Assert.True(wood.b > 2 * wood.r, wood.ToString());
        sky.fog = Color.clear;
    }

    /// <summary>The area of a village also covers its houses, but the cells of a house must belong to the house.</summary>
    static void CheckHouses()
    {
        const int HOUSE = 1;
        AreaOfInterestSystem areas = Framework.AreaOfInterest;
        AOIKey[] houses = Array.FindAll(areas.GetMapObjectAOIKeys(), static key => key.type == HOUSE);
        Assert.NotEmpty(houses);
        Assert.All(houses, house => Assert.Equal(
            (true, house), (areas.TryGetMapObject(areas.GetMapObjectCoords(house), out AOIKey found), found)));
    }

    /// <summary>If the player drags the camera beyond the edge of its area, it must stay at the edge.</summary>
    static void CheckHarbourEdge()
    {
        Transform button = SceneObject.Find("Menu/Harbour")!.transform;
        Press(button);
        Drag(new Vector2(400, 0));
        Assert.Equal(-3, SceneObject.Find("HarbourAir")!.transform.InverseTransformPoint(camera.position).x, 0.01f);
        Press(button);
        Wait();
    }

    /// <summary>Fires all guns of the shooting range for a while. Afterwards, none of their effects may be left.</summary>
    static void CheckGuns()
    {
        Query shown = Framework.DefaultWorld.Query().All<EffectSystem.Effect>().Build();
        int before = shown.Count;
        Switch("Tools/Panel/RANGE", true);
        Switch("Tools/Range/All", true);
        Switch("Tools/Range/Shields", true);
        for (int i = 0; i < 300; i++) TestEngine.Frame(0.05f);
        Assert.InRange(int.Parse(SceneObject.Find("Tools/Range/Hits")!.GetComponent<Text.RichTextUI>()!.text!), 20, 28);
        Assert.True(shown.Count > before);
        Switch("Tools/Panel/RANGE", false);
        Wait();
        Assert.Equal(before, shown.Count);
    }

    /// <summary>Zooms by moving one of two fingers. The other finger doesn't move, but mustn't count as a tap and build a house.</summary>
    static void CheckPinch()
    {
        Switch("Tools/Panel/TOWN", true);
        Wait();
        Transform homes = SceneObject.Find("Homes")!.transform;
        (int count, float height) = (homes.childCount, camera.position.y);
        Vector2 center = new(Window.width * 0.5f, Window.height * 0.5f);
        TestInput.Finger(0, TouchPhase.Began, center.x, center.y);
        TestInput.Finger(1, TouchPhase.Began, center.x + 20, center.y);
        for (int i = 0; i < 10; i++)
        {
            TestEngine.Frame();
            TestInput.Finger(1, TouchPhase.Moved, center.x + 25 + i * 5, center.y);
        }
        TestEngine.Frame();
        TestInput.Finger(1, TouchPhase.Ended, center.x + 70, center.y);
        TestEngine.Frame();
        TestInput.Finger(0, TouchPhase.Ended, center.x, center.y);
        Wait();
        Assert.True(camera.position.y < height * 0.8f);
        Assert.Equal(count, homes.childCount);
        Switch("Tools/Panel/TOWN", false);
        Wait();
    }

    static void Switch(string toggle, bool isOn) => SceneObject.Find(toggle)!.GetComponent<Engine.UI.Toggle>()!.isOn = isOn;

    static void Drag(Vector2 offset)
    {
        Vector2 from = new(Window.width * 0.6f, Window.height * 0.4f);
        TestInput.Mouse(true, from.x, from.y);
        for (int i = 1; i <= 8; i++)
        {
            TestEngine.Frame();
            TestInput.MoveMouse(from.x + offset.x * i / 8, from.y + offset.y * i / 8);
        }
        TestInput.Mouse(false, from.x + offset.x, from.y + offset.y);
        Wait();
    }

    static void Press(Transform button)
    {
        Device.Press(button);
        Wait();
    }
}
