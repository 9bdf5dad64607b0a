/*
 * Checks land that heals around revealers and burns again when they are gone. The first test
 * paints a WastelandMask directly and compares its bytes, the others run a WastelandRenderer with
 * revealers and look at pixels on the screen or at the events of a WastelandListener. Shrinking
 * circles depend on real time, so these tests wait with RunFrames, Thread.Sleep or
 * Services.WaitFor. Objects are mostly set up while inactive, so that their fields are filled
 * before they start to work.
 */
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
    public void A_healed_circle_has_a_soft_edge()
    {
        var mask = new WastelandMask(40) { extent = new Vector2(10, 10) };
        // The centre is (5, 5). The circle is fully healed up to a radius of 2 and fades out until
        // 3.
        mask.circles.Add(new Vector4(5, 5, 2, 3));
        mask.Paint();
        // A pixel has two bytes: the present value, then the one from the Paint before. The row is
        // 20, through the centre.
        byte Healed(int x, int before = 0) => mask.pixels[(x + 20 * 40) * 2 + before];
        // There are 4 pixels per unit, so the pixels 28 to 32 are 2 to 3 units from the centre.
        // The fade is a smooth step over the squared distance: pixel 30 is 2.5 away, (6.25 - 4) /
        // (9 - 4) = 0.45, which gives 146.
        Assert.Equal([255, 225, 146, 51, 0], Enumerable.Range(28, 5).Select(x => Healed(x)));
        // A circle counts for one Paint only. The second moves 255 to the older byte and leaves 0
        // as the present value.
        mask.Paint();
        Assert.Equal((0, 255), (Healed(20), Healed(20, before: 1)));
    }

    [Theory]
    [InlineData(1, 1)]
    [InlineData(2, 2)]
    [InlineData(3, 1.5f)]
    public void Land_heals_around_its_revealer_at_any_scale(float x, float z) => TestEngine.Run(() =>
    {
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.white);
        camera.transform.SetPositionAndRotation(new Vector3(0, 20, 0), Quaternion.Euler(90, 0, 0));
        var land = new SceneObject("land");
        land.transform.localScale = Vector3.zero;
        land.SetActive(false);
        WastelandRenderer wasteland = land.AddComponent<WastelandRenderer>();
        wasteland.material = new Material(new Shader("Burnt.glsl", Repository.MapShader("Burnt")!, Repository.MapShader));
        (wasteland.size, wasteland.updateFrequency) = (12, 0);
        WastelandRevealer healer = new SceneObject("healer").AddComponent<WastelandRevealer>();
        healer.transform.position = new Vector3(2.5f, 0, 1.5f);
        (healer.radius, healer.wasteland) = (2, wasteland);
        // The healer is not a child of the land, so it is given its land and registered by hand.
        wasteland.CreateRevealer(healer);
        land.SetActive(true);
        RunFrames();
        land.transform.localScale = new Vector3(x, 1, z); // until now the scale was 0, as before an animation that makes the land grow
        for (int i = 0; i < 5; i++) RunFrames();
        // Healed land lets the white background through, so a red value of 255 means healed.
        bool IsHealed(float x, float z)
        {
            Vector3 at = camera.WorldToScreenPoint(new Vector3(x, 0, z));
            return TestEngine.Pixel((int)at.x, (int)at.y).r == 255;
        }
        // These points are at most 1 unit from the healer, whose radius is 2. The next three are
        // at least 2.5 away. The scale of the land must not change these distances.
        Assert.Equal((true, true, true), (IsHealed(2.5f, 1.5f), IsHealed(3.5f, 1.5f), IsHealed(2.5f, 2.5f)));
        Assert.Equal((false, false, false), (IsHealed(0, 0), IsHealed(2.5f, -1), IsHealed(-2.5f, 1.5f)));
    });

    [Fact]
    public void Listeners_are_notified_when_their_land_heals_or_burns_again() => TestEngine.Run(() =>
    {
        var land = new SceneObject("land");
        land.transform.position = new Vector3(100, 0, 50);
        land.SetActive(false);
        WastelandRenderer wasteland = land.AddComponent<WastelandRenderer>();
        (wasteland.size, wasteland.material, wasteland.updateFrequency) = (20, new Material(Shader.Find("Engine/Unlit")), 0);
        land.SetActive(true);

        List<string> events = [];
        // The child stays inactive until both handlers are attached, because the first state is
        // reported as soon as it is activated.
        SceneObject plant = AddChild<WastelandListener>("plant", out WastelandListener listener);
        listener.onEnter.AddListener(() => events.Add("heals"));
        listener.onExit.AddListener(() => events.Add("burnt"));
        plant.SetActive(true);
        Assert.Equal(["burnt"], events); // the first state is always reported

        SceneObject healer = AddChild<WastelandRevealer>("healer", out WastelandRevealer revealer);
        revealer.radius = 0.3f;
        // The healer is 3 units from the plant and reaches only 0.3. Its height of 7 doesn't
        // count, as the later position shows.
        healer.transform.position = new Vector3(103, 7, 50);
        healer.SetActive(true);
        RunFrames();
        Assert.Equal(["burnt"], events);
        healer.transform.position = new Vector3(100.2f, 7, 50);
        Services.WaitFor(() => events.Count > 1);
        long start = Stopwatch.GetTimestamp();
        Object.Destroy(healer); // the circle that it has healed doesn't burn again immediately, but shrinks by one unit per second
        Services.WaitFor(() => events.Count > 2);
        Assert.Equal(["burnt", "heals", "burnt"], events);
        // The plant is 0.2 from the centre of a circle of 0.3, so the edge needs about 0.1 seconds
        // to pass it.
        Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0.09, 60);

        SceneObject AddChild<T>(string name, out T component) where T : Component, new()
        {
            var child = new SceneObject(name);
            child.SetActive(false);
            // Without its world pose, the child starts at the position of the land.
            child.transform.SetParent(land.transform, keepsWorldPose: false);
            component = child.AddComponent<T>();
            return child;
        }
    });

    [Fact]
    public void A_revealer_that_is_enabled_again_keeps_the_land_healed() => TestEngine.Run(() =>
    {
        var land = new SceneObject("land");
        land.SetActive(false);
        WastelandRenderer wasteland = land.AddComponent<WastelandRenderer>();
        (wasteland.size, wasteland.material, wasteland.updateFrequency) = (20, new Material(Shader.Find("Engine/Unlit")), 0);
        WastelandRevealer revealer = land.AddComponent<WastelandRevealer>();
        revealer.radius = 0.2f;
        land.SetActive(true);
        RunFrames();
        revealer.enabled = false;
        RunFrames();
        revealer.enabled = true;
        RunFrames();
        // A circle of 0.2 would vanish within 200 ms if it were still shrinking from the time when
        // the revealer was disabled.
        Thread.Sleep(250);
        RunFrames();
        // The listener is added to active land, so it knows its state at once.
        WastelandListener listener = land.AddComponent<WastelandListener>();
        Assert.True(listener.HasInit && listener.HasEnter);
    });

    /// <summary>
    /// Runs ten frames over at least 20 ms of real time, since effects here depend on the clock as
    /// well as on frames.
    /// </summary>
    static void RunFrames()
    {
        for (int i = 0; i < 10; i++)
        {
            Thread.Sleep(2);
            TestEngine.Frame();
        }
    }
}
