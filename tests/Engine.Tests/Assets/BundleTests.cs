/*
 * Writes small object graphs to bundle files, loads them again and checks values, references and
 * lifetimes. A test fills a BundleSet, Save turns it into files in a temporary folder, and
 * Bundle.Load or Bundle.LoadAsync opens them by path. Several graphs are split over two bundles,
 * so that a reference's target may be loaded later, in the background or not at all. Expected
 * numbers such as a height of 3 or a completed count of 1 come from the defaults and hooks of the
 * sample types.
 */
using System;
using System.IO;
using System.Text;
using System.Threading;
using Xunit;

namespace Engine.Tests;

public class BundleTests
{
    /// <summary>
    /// Save names each file after its bundle's number, so these values must agree with the literals
    /// "11" and "22" in the paths.
    /// </summary>
    const ulong PROPS = 11, STREET = 22;

    [Fact]
    public void A_stored_template_is_loaded_completely() => TestEngine.Run(() =>
    {
        SceneObject street = SceneObject.CreateTemplate("Street"), gate = SceneObject.CreateTemplate("Gate");
        street.layer = 5;
        street.tag = "Road";
        gate.SetActive(false);
        gate.transform.SetParent(street.transform, false);
        gate.transform.localPosition = new Vector3(1, 2, 3);
        // The values are picked to be hard to write as text: quotes and a line break, NaN,
        // infinity, a tiny number and the largest ulong.
        Lamp lamp = new()
        {
            label = "\"gate\"\n", kind = LampKind.Gas, intensity = float.NaN, offset = new Vector3(0.1f, -0f, 1e-30f),
            steps = [1, float.PositiveInfinity],
        };
        lamp.outline.Add(new Vector2(4, 5));
        lamp.dots = [new Dot { x = 1.5f, size = 2 }, new Dot { size = 255 }];
        lamp.fade = AnimationCurve.Linear(0, 1, 2, 3);
        BlinkSignal signal = new() { name = "stop", times = 3 };
        // The signal refers to itself and is held by two fields, so reading must restore one
        // shared instance and cope with the cycle.
        signal.then = lamp.signal = lamp.echo = signal;
        // The socket's plug is the lamp that contains it, a reference back into the object being
        // read.
        lamp.sockets = [new Socket { serial = ulong.MaxValue, plug = lamp }];
        var keeper = (Keeper)street.AddComponent(typeof(Keeper));
        (keeper.lamp, keeper.gate, keeper.gateObject) = (lamp, gate.transform, gate);

        BundleSet set = new();
        set.Add(STREET, "town/street.json", street);
        set.Add(PROPS, "town/lamp.json", lamp);
        using TempFolder folder = new();
        StoredBundle[] bundles = Save(folder, set);
        // STREET was added first but is expected at index 1, so this also relies on the order in
        // which Write returns the bundles.
        Assert.Equal([PROPS], bundles[1].Dependencies);

        Bundle streets = Bundle.Load(folder["22"]), props = Bundle.Load(folder["11"]); // referenced assets may be loaded later
        SceneObject loaded = streets.LoadAsset<SceneObject>("town/street.json")!;
        Lamp read = props.LoadAsset<Lamp>("town/lamp.json")!;
        Keeper found = loaded.GetComponent<Keeper>()!;

        Assert.Equal(("Street", 5, "Road", false), (loaded.name, loaded.layer, loaded.tag, loaded.activeInHierarchy));
        Transform child = loaded.transform.GetChild(0);
        Assert.Equal(("Gate", false, new Vector3(1, 2, 3)), (child.name, child.sceneObject.activeSelf, child.localPosition));
        // The keeper was loaded before its lamp was asked for, yet must hold the very instance
        // that the other bundle hands out.
        Assert.Equal((read, child, child.sceneObject), (found.lamp, found.gate, found.gateObject));
        // The lamp was never given a name; "lamp" is the file name within its asset path, without
        // folder and extension.
        Assert.Equal(("lamp", "\"gate\"\n", LampKind.Gas), (read.name, read.label, read.kind));
        // Tuples compare their floats with Equals, for which NaN equals NaN; the == operator would
        // say false here.
        Assert.Equal((float.NaN, 0.1f, 1e-30f), (read.intensity, read.offset.x, read.offset.z));
        Assert.Equal([1, float.PositiveInfinity], read.steps!);
        Assert.Equal([new Vector2(4, 5)], read.outline);
        Assert.Equal(lamp.dots, read.dots);
        // The curve runs from value 1 at time 0 to value 3 at time 2, so it is 2 halfway.
        Assert.Equal(2, read.fade!.Evaluate(1), 5);
        Assert.Same(read.signal, read.echo);
        Assert.Same(read.signal, ((BlinkSignal)read.signal!).then);
        Assert.Equal((ulong.MaxValue, read), (read.sockets[0].serial, read.sockets[0].plug));
        Assert.Same(loaded, streets.LoadAsset<SceneObject>("town/street.json"));
        // Asking for an existing path with the wrong type gives null instead of an exception.
        Assert.Null(streets.LoadAsset<Lamp>("town/street.json"));

        SceneObject copy = Object.Instantiate(loaded)!;
        props.Unload();
        // The variable still holds a reference, so this needs the == operator of Object, which
        // treats a destroyed object as null; Assert.Null would fail.
        Assert.True(read == null);
        // Instantiate keeps references to objects outside the copied hierarchy, so the copy loses
        // its lamp with the bundle but itself outlives the unloading of streets.
        Assert.True(copy.GetComponent<Keeper>()!.lamp == null);
        streets.Unload();
        Assert.True(loaded == null && child == null);
        Assert.False(copy == null);
    });

    [Fact]
    public void References_into_other_bundles_work_in_all_kinds_of_fields() => TestEngine.Run(() =>
    {
        // The same lamp is reached through a base class field, a nested class, an array of
        // structs, a list and a shared object, each of which has to be linked across bundles.
        Lamp far = new();
        Lamp near = new()
        {
            next = far, wire = new Wire { end = far }, sockets = [new Socket { serial = 1 }, new Socket { plug = far }], height = 8,
        };
        near.neighbours.AddRange([near, far]);
        near.signal = new BlinkSignal { lamp = far };
        BundleSet set = new();
        set.Add(STREET, "near", near);
        set.Add(PROPS, "far", far);
        using TempFolder folder = new();
        Save(folder, set);

        Bundle street = Bundle.Load(folder["22"]), props = Bundle.Load(folder["11"]);
        Lamp read = street.LoadAsset<Lamp>("near")!, found = props.LoadAsset<Lamp>("far")!;
        Assert.Equal([found, found, found, found], [read.next!, read.wire.end!, read.sockets[1].plug!, ((BlinkSignal)read.signal!).lamp!]);
        Assert.Equal([read, found], read.neighbours);
        Assert.Equal((1ul, 8), (read.sockets[0].serial, read.height));
    });

    [Fact]
    public void Files_of_older_and_newer_programs_can_be_read() => TestEngine.Run(() =>
    {
        using TempFolder folder = new();
        // "power" is a former name of intensity, "glow" is unknown and appears twice with
        // different kinds of values, and height is missing and so keeps its default of 3.
        const string FIELDS = """{"power":5,"glow":1,"glow":{"a":[]},"steps":[1,2]}""";
        // The object's data starts at offset 0; the text is ASCII, so its length in characters is
        // also its length in bytes.
        var entry = new BundleFile.Entry(1, "Engine.Tests.Lamp", "lamp", 0, FIELDS.Length);
        File.WriteAllBytes(folder["old"], BundleFile.Write(7, [], [entry], Encoding.ASCII.GetBytes(FIELDS)));
        using LogLines log = [];
        Lamp lamp = Bundle.Load(folder["old"]).LoadAsset<Lamp>("lamp")!;
        Assert.Equal((5f, 3), (lamp.intensity, lamp.height));
        Assert.Equal([1f, 2f], lamp.steps!);
        // Assert.Single makes sure that the repeated unknown field is reported once.
        Assert.EndsWith("Engine.Tests.Lamp has no field \"glow\".", Assert.Single(log));
    });

    [Fact]
    public void Assets_loaded_in_the_background_are_linked_to_each_other() => TestEngine.Run(() =>
    {
        Album album = new(), other = new() { pixels = [3] };
        album.others.AddRange([other, album]);
        BundleSet set = new();
        set.Add(STREET, "album", album);
        set.Add(PROPS, "other", other);
        set.Add(STREET, "texture", Texture2D.FromFile(new Texture2D(8, 8).EncodePng()));
        using TempFolder folder = new();
        Save(folder, set);

        // Nothing is saved as "33", so this load has to end as done with a failure, not stay
        // pending.
        BundleLoad first = Bundle.LoadAsync(folder["22"]), second = Bundle.LoadAsync(folder["11"]), missing = Bundle.LoadAsync(folder["33"]);
        Assert.False(first.isDone);
        WaitFor(() => first.isDone && second.isDone && missing.isDone);

        Album read = first.Take().LoadAsset<Album>("album")!;
        // Counted before the texture is requested: an unchanged count afterwards shows that its
        // GPU resource was created during the load, not on first access.
        int resources = GpuResource.livingCount;
        Assert.True(first.Take().LoadAsset<Texture2D>("texture")!.gpu.isAlive);
        Assert.Equal(resources, GpuResource.livingCount);
        Assert.Equal([second.Take().LoadAsset<Album>("other")!, read], read.others);
        // AfterLoad adds 1 if the album finds itself in its list and 100 if not, so completed == 1
        // proves that references were linked before the hook ran, and that it ran once.
        Assert.Equal((1, 1, 3), (read.prepared, read.completed, read.others[0].sum));
        Assert.NotEqual(Environment.CurrentManagedThreadId, read.preparedOn);
        Assert.IsType<FileNotFoundException>(missing.failure);
        Assert.Throws<FileNotFoundException>(missing.Take);
        // A bundle that is still loaded can't be loaded a second time.
        Assert.Throws<InvalidOperationException>(() => Bundle.Load(folder["22"]));
    });

    [Fact]
    public void A_bundle_can_be_used_early_and_without_its_dependencies() => TestEngine.Run(() =>
    {
        Album album = new(), other = new();
        album.others.AddRange([album, other]);
        BundleSet set = new();
        set.Add(STREET, "album", album);
        set.Add(PROPS, "other", other);
        using TempFolder folder = new();
        Save(folder, set);

        BundleLoad load = Bundle.LoadAsync(folder["22"]);
        // Take is called without waiting for isDone, so it has to finish the load itself.
        Bundle bundle = load.Take();
        using LogLines log = [];
        Album read = bundle.LoadAsset<Album>("album")!;
        // The reference into the bundle that isn't loaded becomes null but keeps its place in the
        // list.
        Assert.Equal([read, null!], read.others);
        Assert.Contains("Album is missing", Assert.Single(log));
        // Gives the load that was finished early a chance to complete again; the counts below must
        // stay at 1.
        TestEngine.Frame();
        Assert.Equal((1, 1), (read.prepared, read.completed));
        bundle.Unload();
        // Unloading frees the bundle for another load, which would throw while it is still loaded.
        Assert.NotNull(Bundle.Load(folder["22"]).LoadAsset<Album>("album"));
    });

    /// <summary>
    /// Runs frames until the condition holds, and fails the test after 5001 of them instead of
    /// hanging. The pause of a millisecond leaves time for the background threads.
    /// </summary>
    static void WaitFor(Func<bool> condition)
    {
        for (int i = 0; !condition(); i++)
        {
            Assert.InRange(i, 0, 5000);
            TestEngine.Frame();
            Thread.Sleep(1);
        }
    }

    static StoredBundle[] Save(TempFolder folder, BundleSet set)
    {
        StoredBundle[] bundles = [.. set.Write().Values];
        foreach (StoredBundle bundle in bundles) File.WriteAllBytes(folder[$"{bundle.Name}"], bundle.Bytes);
        return bundles;
    }
}
