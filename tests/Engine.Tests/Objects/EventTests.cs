/*
 * Tests events whose listeners come from two sources: authored ones, which are data naming a
 * target and a member, and ones added in code as delegates. Invoke runs the authored listeners
 * first and then the others. Slider serves as target and writes each call to a string, so one
 * comparison shows order and arguments. The tests also cover copying, the removal of listeners,
 * also while they are being called, and authored calls on the engine's own components.
 */
using System;
using Engine.Events;
using Engine.Playables;
using Engine.Timeline;
using Xunit;

namespace Engine.Tests;

public partial class EventTests
{
    [Stored]
    public partial class ValueEvent : EngineEvent<float>;

    [Stored]
    public partial class Slider : Behaviour
    {
        public ValueEvent onChange = new();
        public Action? onRest { get; set; }
        [NotStored] public string calls = "";

        public void LogText(string text) => calls += text + " ";
        public void LogValue(float value) => calls += value + " ";
        public void LogCall() => calls += "- ";
    }

    [Fact]
    public void Authored_listeners_are_called_first_and_refer_to_the_copy() => TestEngine.Run(() =>
    {
        using LogLines log = new();
        // The listeners refer to the template, and its copy must call itself instead, so the
        // template's own log stays empty.
        Slider template = SceneObject.CreateTemplate("slider").AddComponent<Slider>();
        foreach (AuthoredListener listener in new AuthoredListener[]
        {
            new() { target = template, method = "LogValue" }, new() { target = template, method = "LogCall" },
            new() { target = template, method = "LogText", kind = ArgumentKind.Text, text = "written" },
                new() { target = template, method = "Nowhere" }, new(),
        }) template.onChange.AddAuthored(listener);

        Slider copy = Object.Instantiate(template)!;
        copy.onChange.AddListener(copy.LogValue);
        copy.onChange.Invoke(2);
        Assert.Equal(("2 - written 2 ", ""), (copy.calls, template.calls));
        Assert.Contains("has no method Nowhere", Assert.Single(log));
        // This removes only the listeners added in code. The authored ones remain and give "3 -
        // written " in the next call.
        copy.onChange.RemoveAllListeners();
        copy.onChange.Invoke(3);
        Assert.Equal("2 - written 2 3 - written ", copy.calls);
    });

    [Fact]
    public void Authored_listeners_can_activate_objects() => TestEngine.Run(() =>
    {
        var panel = new SceneObject("panel");
        int clicks = 0;
        EngineEvent click = new();
        // The flag isn't set and so is false, which deactivates the panel.
        click.AddAuthored(new AuthoredListener { target = panel, method = "SetActive", kind = ArgumentKind.Flag });
        click.AddListener(() => clicks++);
        click.Invoke();
        Assert.Equal((false, 1), (panel.activeSelf, clicks));
        EngineEvent<bool> change = new();
        change.AddAuthored(new AuthoredListener { target = panel, method = "SetActive" }); // SetActive gets the event's argument
        change.Invoke(true);
        Assert.True(panel.activeSelf);
    });

    [Fact]
    public void Listeners_are_removed_when_the_component_is_destroyed() => TestEngine.Run(() =>
    {
        Slider slider = new SceneObject("slider").AddComponent<Slider>(), hidden = SceneObject.CreateTemplate("hidden").AddComponent<Slider>();
        foreach (Slider each in (Slider[])[slider, hidden])
        {
            // The event is held in a variable, so Invoke reaches the same listeners whatever the
            // destruction does to the component. No call may be logged afterwards, and onRest has
            // to be null, for an object in a scene as well as for a template.
            ValueEvent change = each.onChange;
            change.AddListener(each.LogValue);
            each.onRest = each.LogCall;
            Object.DestroyNow(each.sceneObject);
            change.Invoke(1);
            Assert.Equal(("", null), (each.calls, each.onRest));
        }
    });

    [Fact]
    public void Listeners_may_be_added_and_removed_while_they_are_called()
    {
        string calls = "";
        EngineEvent change = new();
        void Last() => calls += "last ";
        // Changes made during Invoke take effect from the next one. Both registrations of Last
        // therefore still run in this round, although First has removed them.
        void First()
        {
            calls += "first ";
            change.RemoveListener(Last);
            change.RemoveListener(First);
            change.AddListener(() => throw new InvalidOperationException("from a listener"));
        }
        change.AddListener(First);
        change.AddListener(Last);
        change.AddListener(Last);
        change.AddListener(null);
        change.Invoke();
        Assert.Equal("first last last ", calls);
        // Now only the throwing listener is left, and its exception reaches the caller of Invoke.
        // The unchanged text below proves that one RemoveListener call removed both registrations
        // of Last, since a remaining one would have run before the exception.
        Assert.Equal("from a listener", Assert.Throws<InvalidOperationException>(change.Invoke).Message);
        Assert.Equal("first last last ", calls);
    }

    [Fact]
    public void Authored_listeners_can_start_timelines_particles_and_clips() => TestEngine.Run(() =>
    {
        var stage = new SceneObject("stage", typeof(PlayableDirector), typeof(ParticleSystem), typeof(Engine.Animation));
        (PlayableDirector director, ParticleSystem particles) = (stage.GetComponent<PlayableDirector>()!, stage.GetComponent<ParticleSystem>()!);
        Engine.Animation clips = stage.GetComponent<Engine.Animation>()!;
        director.playableAsset = new TimelineAsset();
        // The particles are stopped first, so that isEmitting can only be true because of the
        // authored Play.
        particles.Stop();
        clips.AddClip(new AnimationClip(), "open");
        EngineEvent click = new();
        foreach (Object target in (Object[])[director, particles]) click.AddAuthored(new AuthoredListener { target = target, method = "Play" });
        click.AddAuthored(new AuthoredListener { target = clips, method = "Play", kind = ArgumentKind.Text, text = "open" });
        // The named member can also be a property such as playOnAwake, which receives the flag,
        // here false.
        click.AddAuthored(new AuthoredListener { target = director, method = "playOnAwake", kind = ArgumentKind.Flag });
        click.Invoke();
        Assert.Equal((PlayState.Playing, true, true), (director.state, particles.isEmitting, clips.isPlaying));
        Assert.False(director.playOnAwake);
    });
}
