using System.Collections.Generic;
using System.Diagnostics;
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
        var mask = new WastelandMask(40) { extent = new Vector2(10, 10) };
        mask.circles.Add(new Vector4(5, 5, 2, 3));
        mask.Paint();
        byte Healed(int x, int before = 0) => mask.pixels[(x + 20 * 40) * 2 + before];
        Assert.Equal([255, 225, 146, 51, 0], Enumerable.Range(28, 5).Select(x => Healed(x)));
        mask.Paint();
        Assert.Equal((0, 255), (Healed(20), Healed(20, before: 1)));
    }

    [Theory]
    [InlineData(1, 1)]
    [InlineData(2, 2)]
    [InlineData(3, 1.5f)]
    public void Land_heals_where_its_healer_stands_however_it_is_stretched(float x, float z) => TestEngine.Run(() =>
    {
        Camera eye = new SceneObject("eye").AddComponent<Camera>();
        (eye.clearFlags, eye.backgroundColor) = (CameraClearFlags.SolidColor, Color.white);
        eye.transform.SetPositionAndRotation(new Vector3(0, 20, 0), Quaternion.Euler(90, 0, 0));
        var land = new SceneObject("land");
        land.transform.localScale = Vector3.zero;
        land.SetActive(false);
        WastelandRenderer wasteland = land.AddComponent<WastelandRenderer>();
        wasteland.material = new Material(new Shader("Burnt.glsl", Repository.MapShader("Burnt")!, Repository.MapShader));
        (wasteland.size, wasteland.updateFrequency) = (12, 0);
        WastelandRevealer healer = new SceneObject("healer").AddComponent<WastelandRevealer>();
        healer.transform.position = new Vector3(2.5f, 0, 1.5f);
        (healer.radius, healer.wasteland) = (2, wasteland);
        wasteland.CreateRevealer(healer);
        land.SetActive(true);
        Pass();
        land.transform.localScale = new Vector3(x, 1, z); // like land that grows from nothing
        for (int i = 0; i < 5; i++) Pass();
        bool IsHealed(float x, float z)
        {
            Vector3 at = eye.WorldToScreenPoint(new Vector3(x, 0, z));
            return TestEngine.Pixel((int)at.x, (int)at.y).r == 255;
        }
        Assert.Equal((true, true, true), (IsHealed(2.5f, 1.5f), IsHealed(3.5f, 1.5f), IsHealed(2.5f, 2.5f)));
        Assert.Equal((false, false, false), (IsHealed(0, 0), IsHealed(2.5f, -1), IsHealed(-2.5f, 1.5f)));
    });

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
        Assert.Equal(["burnt"], heard); // the first state is always reported

        SceneObject healer = Below<WastelandRevealer>("healer", out WastelandRevealer revealer);
        revealer.radius = 0.3f;
        healer.transform.position = new Vector3(103, 7, 50);
        healer.SetActive(true);
        Pass();
        Assert.Equal(["burnt"], heard);
        healer.transform.position = new Vector3(100.2f, 7, 50);
        Services.WaitFor(() => heard.Count > 1);
        long start = Stopwatch.GetTimestamp();
        Object.Destroy(healer); // its circle shrinks by one unit per second
        Services.WaitFor(() => heard.Count > 2);
        Assert.Equal(["burnt", "heals", "burnt"], heard);
        Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0.09, 60);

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
