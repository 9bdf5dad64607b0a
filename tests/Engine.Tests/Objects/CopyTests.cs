/*
 * Tests what Object.Instantiate carries over from an object and its children to the copy. Links is
 * the probe: its fields hold references inside and outside the copied hierarchy, plain data and a
 * shared note, and its log shows which callbacks ran and what they could already see. Templates
 * serve as sources because their components receive no callbacks, so text in a copy's log comes
 * from the copy alone. The tests cover references, objects left out of a copy, and the position at
 * the time of the first callback.
 */
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

public partial class CopyTests
{
    [Stored]
    public partial class Links : Behaviour, IStoredHooks
    {
        public Links? other;
        public SceneObject? outside;
        public List<Transform> transforms = [];
        public float[] numbers = [];
        /// <summary>
        /// Both fields may hold the same note. The copy then gets one new note in both fields, not
        /// two equal ones.
        /// </summary>
        [Shared] public Note? first, second;
        /// <summary>
        /// This isn't copied, so a copy starts with an empty log.
        /// </summary>
        [NotStored] public string log = "";

        /// <summary>
        /// AfterLoad runs before OnCreate and already sees the copied references, as the logged
        /// name of the other object proves.
        /// </summary>
        void IStoredHooks.AfterLoad() => log += $"loaded {other?.name} ";
        protected override void OnCreate() => log += $"created at {transform.position.x}";
    }

    [Stored]
    public partial class Note
    {
        public string text = "";
    }

    [Fact]
    public void References_within_the_original_become_references_within_the_copy() => TestEngine.Run(() =>
    {
        var outside = new SceneObject("outside");
        SceneObject template = SceneObject.CreateTemplate("unit");
        template.tag = "Enemy";
        template.layer = 3;
        template.transform.localPosition = new Vector3(5, 0, 0);
        SceneObject gun = SceneObject.CreateTemplate("gun");
        gun.transform.SetParent(template.transform, false);
        gun.SetActive(false);
        var a = template.AddComponent<Links>();
        var b = gun.AddComponent<Links>();
        var note = new Note { text = "one" };
        (a.other, a.outside, a.transforms) = (b, outside, [gun.transform, outside.transform]);
        (a.first, a.second) = (note, note);
        (a.numbers, a.enabled) = ([1, 2], false);
        b.other = a;
        Assert.Equal("", a.log);

        // Passing a component copies its whole object with all children and returns the matching
        // component of the copy.
        Links copy = Object.Instantiate(a, outside.transform)!;
        SceneObject unit = copy.sceneObject;
        Assert.Equal(("unit", "Enemy", 3, 5f), (unit.name, unit.tag, unit.layer, unit.transform.position.x));
        Assert.False(copy.enabled);
        Assert.Same(unit.transform.Find("gun")!.GetComponent<Links>(), copy.other);
        Assert.Same(copy, copy.other!.other);
        Assert.Same(outside, copy.outside);
        // The list mixes both cases: gun's transform is replaced by that of the copied gun, while
        // the outside one stays the same.
        Assert.Equal([unit.transform.GetChild(0), outside.transform], copy.transforms);
        Assert.Equal([1, 2], copy.numbers);
        Assert.NotSame(a.numbers, copy.numbers);
        Assert.Same(copy.first, copy.second);
        Assert.NotSame(note, copy.first);
        // The component is disabled but its object is active, so it is still created. The copied
        // gun is inactive and therefore only loaded.
        Assert.Equal("loaded gun created at 5", copy.log);
        Assert.Equal("loaded unit ", copy.other.log);
    });

    /// <summary>For example, a script copies a row in the frame in which the row's dropdown closes and destroys its options.</summary>
    [Fact]
    public void Objects_that_are_destroyed_in_this_frame_are_not_copied() => TestEngine.Run(() =>
    {
        var row = new SceneObject("row");
        SceneObject old = new("old"), young = new("young");
        foreach (SceneObject child in (SceneObject[])[old, young]) child.transform.SetParent(row.transform);
        Object.Destroy(old);
        // A delayed destruction doesn't count as one in this frame, so young is copied and old is
        // not.
        Object.Destroy(young, 10);
        Object.Destroy(row.AddComponent<Links>());
        Transform copy = Object.Instantiate(row)!.transform;
        Assert.Equal((1, "young"), (copy.childCount, copy.GetChild(0).name));
        TestEngine.Frame();
        Assert.Null(copy.GetComponent<Links>());
    });

    /// <summary>
    /// Copies of a road omit its wagon, which isn't saved. But if the wagon itself is copied into a panel, copies of the panel include it.
    /// </summary>
    [Fact]
    public void An_unsaved_object_is_left_out_of_copies_but_its_own_copies_are_not() => TestEngine.Run(() =>
    {
        SceneObject road = new("road"), wagon = new("wagon") { flags = ObjectFlags.NotSaved }, panel = new("panel");
        wagon.transform.SetParent(road.transform);
        // The flag leaves the wagon out when its parent is copied. Copying the wagon directly
        // works, and the result is then an ordinary part of the panel.
        Object.Instantiate(wagon, panel.transform);
        Assert.Equal((0, 1), (Object.Instantiate(road)!.transform.childCount, Object.Instantiate(panel)!.transform.childCount));
    });

    [Fact]
    public void A_copy_has_its_position_before_its_first_callback() => TestEngine.Run(() =>
    {
        var parent = new SceneObject("parent");
        parent.transform.position = new Vector3(10, 0, 0);
        parent.transform.localScale = new Vector3(2, 2, 2);
        SceneObject template = SceneObject.CreateTemplate("thing");
        template.transform.localPosition = new Vector3(1, 0, 0);
        template.AddComponent<Links>();

        // Two spaces follow "loaded" because other is null and adds no name.
        Assert.Equal("loaded  created at 1", Log(Object.Instantiate(template)));
        // The local position is kept, so the parent's scale and position apply: 10 + 2 * 1 = 12.
        Assert.Equal("loaded  created at 12", Log(Object.Instantiate(template, parent.transform)));
        // With true the world position and size are kept instead. The local values make up for the
        // parent: (1 - 10) / 2 = -4.5, and a scale of 1 / 2.
        SceneObject stays = Object.Instantiate(template, parent.transform, true)!;
        Assert.Equal("loaded  created at 1", Log(stays));
        Assert.Equal((new Vector3(-4.5f, 0, 0), new Vector3(0.5f, 0.5f, 0.5f)), (stays.transform.localPosition, stays.transform.localScale));
        // The given position is in world space, so the parent doesn't shift it.
        Assert.Equal("loaded  created at 7", Log(Object.Instantiate(template, new Vector3(7, 0, 0), Quaternion.identity, parent.transform)));
        Assert.Null(Object.Instantiate((SceneObject?)null));

        static string Log(SceneObject? copy) => copy!.GetComponent<Links>()!.log;
    });
}
