using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Text;
using Xunit;

namespace Norq.Tests.App;

public class GlobalsTests
{
    static readonly List<string> s_told = [];

    interface IMap;

    class First : IGlobalSystem, IMap
    {
        public void OnInitialize()
        {
            Assert.Throws<KeyNotFoundException>(() => Globals.Get<IMap>()); // not available before this method returns
            Globals.Register<Second>();
            s_told.Add("first");
        }

        public IEnumerator OnReset()
        {
            s_told.Add("first reset");
            yield break;
        }
    }

    class Second : IGlobalSystem
    {
        public void OnInitialize() => s_told.Add("second");
        public void OnRevoke() => s_told.Add("second revoked");
    }

    class Failing : IGlobalSystem
    {
        public void OnInitialize() => throw new InvalidOperationException("no start today");
    }

    [Fact]
    public void Systems_are_found_under_their_key_and_end_in_reverse() => TestEngine.Run(() =>
    {
        s_told.Clear();
        using var log = new LogLines();
        Globals.Register(typeof(IMap), typeof(First));
        Globals.Register<Failing>();
        Assert.Throws<InvalidOperationException>(Globals.Initialize);
        Assert.IsType<First>(Globals.Get<IMap>());
        Assert.Throws<KeyNotFoundException>(() => Globals.Get<First>());

        IEnumerator reset = Globals.Reset();
        while (reset.MoveNext())
            for (var inner = (IEnumerator)reset.Current!; inner.MoveNext();) { }
        Globals.Revoke();
        Globals.Revoke();
        Assert.False(Globals.Active);
        Assert.Equal(["first", "first reset"], s_told);
        string first = $"{typeof(First).FullName} as {typeof(IMap).FullName}";
        string failing = typeof(Failing).FullName!, second = typeof(Second).FullName!;
        Assert.Equal(
            ["Initialize " + first, "Initialize " + failing, "Revoke " + second, "Revoke " + failing, "Revoke " + first],
            log.ConvertAll(line => line["[Globals] ".Length..]));
    });

    [Fact]
    public void A_player_is_told_when_the_game_cannot_start() => TestEngine.Run(() =>
    {
        Globals.Register<Failing>();
        Framework framework = Game.Start();
        TestEngine.Frame();
        Assert.False(framework.enabled);
        Assert.Contains(SceneObject.Find("_Phone")!.GetComponentsInChildren<RichTextUI>(), text => text.text!.Contains("no start today"));
    });

    [Fact]
    public void A_system_can_bring_another() => TestEngine.Run(() =>
    {
        s_told.Clear();
        Globals.Register(typeof(IMap), typeof(First));
        Globals.Initialize();
        Assert.NotNull(Globals.Get<Second>());
        Globals.Revoke();
        Assert.Equal(["first", "second", "second revoked"], s_told);
    });

    [LifeTime(2)]
    public static class Kitchen
    {
        public static void OnPlatformAwake(SceneObject services) => s_told.Add("kitchen, " + services.name);
    }

    [LifeTime(1)]
    public static class Door
    {
        public static void OnPlatformAwake(SceneObject services) => s_told.Add("door, " + services.name);
        public static void OnGameLaunch(SceneObject game) => s_told.Add("door opens");
    }

    [Fact]
    public void Marked_classes_hear_of_the_programs_life_in_order() => TestEngine.Run(() =>
    {
        s_told.Clear();
        BehavioursLifeTime.OnPlatformAwake(new SceneObject("services"));
        BehavioursLifeTime.OnGameLaunch(new SceneObject("game"));
        Assert.Equal(["door, services", "kitchen, services", "door opens"], s_told);
    });
}
