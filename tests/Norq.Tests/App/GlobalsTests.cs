/*
 * Checks how global systems are registered, initialized, reset and revoked, and in which order
 * classes with a lifetime attribute are called. Small nested systems and static classes append a
 * word to the shared list s_calls when they are called, and the tests compare that list, or the
 * log lines of Globals, with the expected sequence. Each test body runs inside TestEngine.Run.
 */
using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Text;
using Xunit;

namespace Norq.Tests.App;

public class GlobalsTests
{
    /// <summary>
    /// Static, because the systems are created from their types and couldn't be handed a list.
    /// Tests that compare it have to clear it first, or entries of an earlier test would remain.
    /// </summary>
    static readonly List<string> s_calls = [];

    interface IMap;

    class First : IGlobalSystem, IMap
    {
        public void OnInitialize()
        {
            Assert.Throws<KeyNotFoundException>(() => Globals.Get<IMap>()); // not available before this method returns
            Globals.Register<Second>();
            s_calls.Add("first");
        }

        public IEnumerator OnReset()
        {
            s_calls.Add("first reset");
            yield break;
        }
    }

    class Second : IGlobalSystem
    {
        public void OnInitialize() => s_calls.Add("second");
        public void OnRevoke() => s_calls.Add("second revoked");
    }

    class Failing : IGlobalSystem
    {
        public void OnInitialize() => throw new InvalidOperationException("no start today");
    }

    [Fact]
    public void Systems_are_found_by_their_key_and_end_in_reverse_order() => TestEngine.Run(() =>
    {
        s_calls.Clear();
        using var log = new LogLines();
        Globals.Register(typeof(IMap), typeof(First));
        Globals.Register<Failing>();
        // First is initialized and registers Second, then Failing throws. Second is still waiting
        // at that point, so its OnInitialize never runs.
        Assert.Throws<InvalidOperationException>(Globals.Initialize);
        Assert.IsType<First>(Globals.Get<IMap>());
        // The key is the only way to find a system: First was registered under IMap, so its own
        // type is unknown.
        Assert.Throws<KeyNotFoundException>(() => Globals.Get<First>());

        IEnumerator reset = Globals.Reset();
        // Reset yields one enumerator per step instead of running it. Without the inner loop, the
        // body of First.OnReset wouldn't execute and "first reset" would be missing.
        while (reset.MoveNext())
            for (var inner = (IEnumerator)reset.Current!; inner.MoveNext();) { }
        Globals.Revoke();
        Globals.Revoke();
        Assert.False(Globals.Active);
        // Second is revoked according to the log below, but "second revoked" is absent here:
        // OnRevoke isn't called on a system that was never initialized.
        Assert.Equal(["first", "first reset"], s_calls);
        string first = $"{typeof(First).FullName} as {typeof(IMap).FullName}";
        string failing = typeof(Failing).FullName!, second = typeof(Second).FullName!;
        // Revoking runs backwards through the order of registration. The second call of Revoke
        // adds no lines.
        Assert.Equal(
            ["Initialize " + first, "Initialize " + failing, "Revoke " + second, "Revoke " + failing, "Revoke " + first],
            log.ConvertAll(line => line["[Globals] ".Length..]));
    });

    [Fact]
    public void An_error_is_shown_if_the_game_cannot_start() => TestEngine.Run(() =>
    {
        // Registered before the start, so that the exception is thrown while the framework itself
        // starts.
        Globals.Register<Failing>();
        Framework framework = Game.Start();
        TestEngine.Frame();
        Assert.False(framework.enabled);
        Assert.Contains(SceneObject.Find("_Phone")!.GetComponentsInChildren<RichTextUI>(), text => text.text!.Contains("no start today"));
    });

    [Fact]
    public void A_system_can_register_another_one() => TestEngine.Run(() =>
    {
        s_calls.Clear();
        Globals.Register(typeof(IMap), typeof(First));
        Globals.Initialize();
        Assert.NotNull(Globals.Get<Second>());
        Globals.Revoke();
        Assert.Equal(["first", "second", "second revoked"], s_calls);
    });

    /// <summary>
    /// Declared before Door but with the higher number, so the expected order can only come from
    /// the attribute's value.
    /// </summary>
    [LifeTime(2)]
    public static class Kitchen
    {
        public static void OnPlatformAwake(SceneObject services) => s_calls.Add("kitchen, " + services.name);
    }

    [LifeTime(1)]
    public static class Door
    {
        public static void OnPlatformAwake(SceneObject services) => s_calls.Add("door, " + services.name);
        public static void OnGameLaunch(SceneObject game) => s_calls.Add("door opens");
    }

    [Fact]
    public void Classes_with_a_lifetime_attribute_are_called_in_order() => TestEngine.Run(() =>
    {
        s_calls.Clear();
        BehavioursLifeTime.OnPlatformAwake(new SceneObject("services"));
        BehavioursLifeTime.OnGameLaunch(new SceneObject("game"));
        Assert.Equal(["door, services", "kitchen, services", "door opens"], s_calls);
    });
}
