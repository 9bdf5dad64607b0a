/*
 * Runs a seeded random sequence of actions on a changing set of Living components. Act picks
 * components with Any and changes them, the engine answers with callbacks, and Receive checks each
 * one and sometimes calls Act again from inside it. After each outer step, Check compares the
 * counters of each component with the state of its hierarchy. The static list, random state and
 * depth are shared by all of this.
 */
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Creates, moves, activates, deactivates, copies and destroys objects at random, also from within callbacks.
/// Each component has to receive its callbacks in a valid order.
/// </summary>
public partial class RandomLifeTests
{
    static readonly List<Living> s_all = [];
    static RandomState s_random;
    /// <summary>
    /// Counts the calls of Act in progress. Receive starts no further one at 5, which keeps the
    /// recursion finite.
    /// </summary>
    static int s_depth;

    [Stored]
    public sealed partial class Living : Behaviour
    {
        int _created, _enabled, _destroyed;

        /// <summary>
        /// Registering in the constructor also catches copies and components in inactive objects,
        /// which haven't received any callback.
        /// </summary>
        public Living() => s_all.Add(this);

        protected override void OnCreate() => Receive(_created++ == 0 && _enabled == 0 && _destroyed == 0);
        protected override void OnEnable() => Receive(_created == 1 && _enabled++ == 0 && _destroyed == 0);
        protected override void OnUpdate() => Receive(_enabled == 1 && isActiveAndEnabled);
        protected override void OnDisable() => Receive(_enabled-- == 1 && _destroyed == 0);
        protected override void OnDestroy() => Receive(_created == 1 && _enabled == 0 && _destroyed++ == 0);

        void Receive(bool isValid)
        {
            // A failure inside a callback may be caught and logged by the engine, so the test also
            // requires an empty log at the end.
            Assert.True(isValid);
            if (s_depth < 5 && s_random.NextInt(0, 7) == 0) Act();
        }

        /// <summary>
        /// Enabled must match the component and all its parents being active. Created must hold
        /// once it has been active, and destroyed only follows for a component that was created:
        /// one that was never active disappears without a callback.
        /// </summary>
        public void Check()
        {
            bool isActive = this != null;
            for (Transform? t = isActive ? transform : null; t != null; t = t.parent) isActive &= t.sceneObject.activeSelf;
            Assert.Equal((isActive && enabled, isActive || _created == 1 && this != null, this == null && _created == 1),
                (_enabled == 1, _created == 1 && this != null, _destroyed == 1));
        }
    }

    static Living? Any()
    {
        Living picked = s_all[s_random.NextInt(0, s_all.Count)];
        return picked != null && picked.sceneObject.scene.isValid ? picked : null;
    }

    static void Act()
    {
        s_depth++;
        Living? one = Any(), other = Any();
        if (one is null) new SceneObject("new").AddComponent<Living>();
        else switch (s_random.NextInt(0, 9))
        {
            case 0:
                var child = new SceneObject("child");
                child.transform.SetParent(one.transform);
                child.AddComponent<Living>();
                break;
            case 1: one.sceneObject.AddComponent<Living>(); break;
            case 2 or 3: one.sceneObject.SetActive(!one.sceneObject.activeSelf); break;
            case 4: one.enabled = !one.enabled; break;
            // An object must not be moved below its own descendant, as that would close a circle.
            // Without another object it moves to the top level.
            case 5: if (other is null || !other.transform.IsChildOf(one.transform)) one.transform.SetParent(other?.transform); break;
            // Copying whole hierarchies can multiply their number, so copying pauses while 3000 or
            // more components are listed.
            case 6: if (s_all.Count < 3000) Object.Instantiate(one.sceneObject, other?.transform); break;
            case 7: Object.DestroyNow(s_random.NextInt(0, 2) == 0 ? one : one.sceneObject); break;
            case 8: Object.Destroy(one.sceneObject); break;
        }
        s_depth--;
    }

    [Theory]
    [InlineData(1), InlineData(2), InlineData(3), InlineData(4)]
    public void Components_receive_their_callbacks_in_a_valid_order(uint seed) => TestEngine.Run(() =>
    {
        using var log = new LogLines();
        s_random = new RandomState(seed);
        s_all.Clear();
        new SceneObject("first").AddComponent<Living>();
        for (int i = 0; i < 2000; i++)
        {
            Act();
            if (i % 10 == 0) TestEngine.Frame();
            foreach (Living living in s_all) living.Check();
            // Destroyed components are dropped only after Check has seen their final counters. The
            // list must not stay empty, because Any picks an element from it.
            s_all.RemoveAll(static living => living == null);
            if (s_all.Count == 0) new SceneObject("next").AddComponent<Living>();
        }
        Assert.Empty(log);
    });
}
