using System;
using System.Collections.Generic;
using System.Linq;
using System.Threading;
using Engine;
using Norq.Tests.Platforms;
using Xunit;

namespace Norq.Tests.Terrain;

public class WastelandTests
{
    [Fact]
    public void A_circle_heals_with_a_soft_rim()
    {
        var mask = new WastelandMask(40, 4);
        mask.circles.Add(new Vector4(5, 5, 2, 3));
        mask.Paint();
        byte Healed(int x, int before = 0) => mask.pixels[(x + 20 * 40) * 2 + before];
        Assert.Equal([255, 225, 146, 51, 0], Enumerable.Range(28, 5).Select(x => Healed(x)));
        mask.Paint();
        Assert.Equal((0, 255), (Healed(20), Healed(20, before: 1)));
    }

    [Fact]
    public void Who_stands_there_hears_when_the_land_heals_and_closes() => TestEngine.Run(() =>
    {
        var land = new SceneObject("land");
        land.transform.position = new Vector3(100, 0, 50);
        land.SetActive(false);
        WastelandRenderer wasteland = land.AddComponent<WastelandRenderer>();
        (wasteland.size, wasteland.material, wasteland.updateFrequency) = (20, new Material(Shader.Find("Engine/Unlit")), 0);
        land.SetActive(true);

        List<string> heard = [];
        SceneObject plant = Below<WastelandListener>("plant", out WastelandListener listener);
        listener.onEnter.AddListener(() => heard.Add("heals"));
        listener.onExit.AddListener(() => heard.Add("burnt"));
        plant.SetActive(true);
        Assert.Equal(["burnt"], heard); // the first time it always hears

        SceneObject healer = Below<WastelandRevealer>("healer", out WastelandRevealer revealer);
        revealer.radius = 0.3f;
        healer.transform.position = new Vector3(103, 7, 50);
        healer.SetActive(true);
        Pass();
        Assert.Equal(["burnt"], heard);
        healer.transform.position = new Vector3(100.2f, 7, 50);
        Services.WaitFor(() => heard.Count > 1);
        Object.Destroy(healer); // its circle shrinks by a unit a second
        Pass();
        Assert.Equal(["burnt", "heals"], heard);
        Services.WaitFor(() => heard.Count > 2);
        Assert.Equal(["burnt", "heals", "burnt"], heard);

        SceneObject Below<T>(string name, out T component) where T : Component, new()
        {
            var below = new SceneObject(name);
            below.SetActive(false);
            below.transform.SetParent(land.transform, keepsPlace: false);
            component = below.AddComponent<T>();
            return below;
        }
    });

    [Fact]
    public void A_healer_who_comes_back_keeps_the_land_open() => TestEngine.Run(() =>
    {
        var land = new SceneObject("land");
        land.SetActive(false);
        WastelandRenderer wasteland = land.AddComponent<WastelandRenderer>();
        (wasteland.size, wasteland.material, wasteland.updateFrequency) = (20, new Material(Shader.Find("Engine/Unlit")), 0);
        WastelandRevealer revealer = land.AddComponent<WastelandRevealer>();
        revealer.radius = 0.2f;
        land.SetActive(true);
        Pass();
        revealer.enabled = false;
        Pass();
        revealer.enabled = true;
        Pass();
        Thread.Sleep(250);
        Pass();
        WastelandListener listener = land.AddComponent<WastelandListener>();
        Assert.True(listener.HasInit && listener.HasEnter);
    });

    static void Pass()
    {
        for (int i = 0; i < 10; i++)
        {
            Thread.Sleep(2);
            TestEngine.Frame();
        }
    }
}
