/*
 * Checks the life of scene objects: loading and unloading scenes, searching, copying over several
 * frames, delayed destruction, and the pause and quit callbacks. Loads, unloads and asynchronous
 * copies are only requested by a call and finish in a later TestEngine.Frame, so the tests compare
 * the state before and after a frame. Lamp serves as the component that is searched for, and it
 * records its callbacks in log.
 */
using System;
using System.Linq;
using Xunit;

namespace Engine.Tests;

public class SceneTests
{
    class Lamp : Behaviour
    {
        public string log = "";

        protected override void OnPause(bool isPaused) => log += isPaused ? "pause " : "resume ";
        protected override void OnQuit() => log += "quit ";
        /// <summary>
        /// Creates an object while its own scene is being unloaded. The scene test then expects no
        /// roots in the old scene and only "town road" in the new one, so this object must not
        /// outlive the unload.
        /// </summary>
        protected override void OnDestroy() => new SceneObject("left behind");
    }

    static string Names(Scene scene) => string.Join(' ', scene.GetRootObjects().Select(o => o.name));

    [Fact]
    public void Scenes_can_be_added_or_replace_the_others() => TestEngine.Run(() =>
    {
        SceneObject town = SceneObject.CreateTemplate("town"), road = SceneObject.CreateTemplate("road");
        // FindStored is static and so shared with other tests. It is put back in the finally block
        // even if an assertion fails.
        Func<string, SceneObject[]?> stored = Scene.FindStored;
        // A null result means that there is no such scene, which makes LoadAsync throw for
        // "nowhere".
        Scene.FindStored = name => name == "map" ? [town, road] : null;
        try
        {
            Scene first = Scene.active;
            SceneObject child = new("child"), keeper = new("keeper"), lamp = new("lamp", typeof(Lamp));
            child.transform.SetParent(keeper.transform);
            // Keeping a child keeps its whole tree: the root "keeper" leaves the scene too, so
            // only "lamp" remains listed. The kept objects don't add to Scene.count either, which
            // is 2 after the additive load.
            Object.DontDestroyOnLoad(child);
            Assert.Equal("lamp", Names(first));

            SceneLoad beside = Scene.LoadAsync("map", additive: true);
            Assert.False(beside.isDone);
            TestEngine.Frame();
            Assert.True(beside.isDone);
            Assert.Equal(("town road", 2, first), (Names(beside.scene), Scene.count, Scene.active));
            Assert.Equal(beside.scene, SceneObject.GetScene(SceneObject.Find("road")!.instanceId));

            SceneLoad replacing = Scene.LoadAsync("map", additive: false);
            TestEngine.Frame();
            Assert.Equal((1, replacing.scene, "town road"), (Scene.count, Scene.active, Names(Scene.active)));
            // The variable still holds a reference, but a destroyed object compares equal to null.
            Assert.True(lamp == null && !first.isLoaded && first.rootCount == 0);
            Assert.True(child != null && SceneObject.Find("keeper/child") == child);

            // Even the only loaded scene can be unloaded.
            SceneUnload unload = Scene.UnloadAsync(replacing.scene);
            TestEngine.Frame();
            Assert.True(unload.isDone && !replacing.scene.isLoaded && SceneObject.Find("town") == null);
            Assert.Throws<ArgumentException>(() => Scene.LoadAsync("nowhere", false));
        }
        finally
        {
            Scene.FindStored = stored;
        }
    });

    [Fact]
    public void Searches_skip_inactive_objects_unless_they_are_included() => TestEngine.Run(() =>
    {
        SceneObject root = new("root"), off = new("off"), lamp = new("lamp", typeof(Lamp));
        off.transform.SetParent(root.transform);
        lamp.transform.SetParent(off.transform);
        Lamp component = lamp.GetComponent<Lamp>()!;
        Assert.Same(component, Object.FindAnyObjectByType(typeof(Lamp)));
        Assert.Same(lamp, SceneObject.Find("/root/off/lamp"));
        Assert.Same(component, root.GetComponentInChildren(typeof(Behaviour)));
        // This leaves lamp.activeSelf true and only makes activeInHierarchy false, which is enough
        // to hide the lamp from the default searches. GetComponent on the lamp itself still finds
        // the component.
        off.SetActive(false);
        Assert.Null(Object.FindAnyObjectByType(typeof(Lamp)));
        Assert.Same(component, Object.FindAnyObjectByType(typeof(Lamp), InactiveObjects.Include));
        Assert.Null(SceneObject.Find("lamp"));
        Assert.Null(root.GetComponentInChildren<Lamp>());
        Assert.Same(component, root.GetComponentInChildren<Lamp>(true));
        Assert.Same(component, Assert.Single(root.GetComponentsInChildren(typeof(Lamp), true)));
        Assert.Same(component, lamp.GetComponent("Lamp"));
        Assert.Null(lamp.GetComponent("Camera"));
        Assert.Equal((true, false), (lamp.activeSelf, lamp.activeInHierarchy));
    });

    [Fact]
    public void Copies_can_be_created_over_several_frames_and_cancelled() => TestEngine.Run(() =>
    {
        SceneObject template = SceneObject.CreateTemplate("unit"), parent = new("parent");
        InstantiateOperation<SceneObject> three = Object.InstantiateAsync(template, 3, parent.transform);
        InstantiateOperation<SceneObject> none = Object.InstantiateAsync(template, 2, parent.transform);
        Assert.Empty(three.result);
        // Cancelled before the first frame, so it adds no children: the parent ends up with 3, not
        // 5.
        none.Cancel();
        // The limit of 100 frames turns an operation that doesn't finish into a failed assertion
        // instead of an endless loop.
        for (int i = 0; i < 100 && !(three.isDone && none.isDone); i++) TestEngine.Frame();
        Assert.Equal(3, three.result.Distinct().Count());
        Assert.Empty(none.result);
        Assert.Equal(3, parent.transform.childCount);

        InstantiateOperation<SceneObject> late = Object.InstantiateAsync(template, 1, parent.transform);
        Object.DestroyNow(parent);
        TestEngine.Frame();
        // The result keeps its length of 1, with null for the copy whose parent was destroyed
        // first.
        Assert.Equal([null], late.result);
    });

    [Fact]
    public void Objects_can_be_destroyed_after_a_delay() => TestEngine.Run(() =>
    {
        SceneObject soon = new("soon"), later = new("later");
        Object.Destroy(soon);
        Object.Destroy(later, 0.25f);
        // 0.125 is exact in binary, so two frames add up to exactly 0.25 and "later" goes in the
        // second one.
        TestEngine.Frame(0.125f);
        Assert.True(soon == null && later != null);
        Assert.True(Object.IsNone(soon));
        TestEngine.Frame(0.125f);
        Assert.True(later == null);
        // A transform can't be destroyed on its own, whereas null is accepted and does nothing.
        Assert.Throws<InvalidOperationException>(() => Object.Destroy(new SceneObject().transform));
        Object.Destroy(null);
    });

    [Fact]
    public void All_active_components_are_notified_of_pause_and_quit() => TestEngine.Run(() =>
    {
        SceneObject on = new("on", typeof(Lamp)), off = new("off");
        off.SetActive(false);
        // A component added to an inactive object gets none of the three calls, so its log stays
        // unchanged.
        Lamp active = on.GetComponent<Lamp>()!, inactive = off.AddComponent<Lamp>();
        Component.Pause(true);
        Component.Pause(false);
        Component.NotifyQuitAll();
        Assert.Equal(("pause resume quit ", ""), (active.log, inactive.log));
    });
}
