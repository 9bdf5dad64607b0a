/*
 * Plays random commands into a world through a command buffer and checks that a plain dictionary
 * model ends in the same state. Record does each change twice: it puts the command into the buffer
 * at once and returns a delegate that later makes the same change to the model. The test collects
 * these delegates, plays the buffer back about once in 30 steps, then runs the delegates in the
 * order of recording and calls Compare. The random seed is fixed, so a failure can be repeated.
 */
using System;
using System.Collections.Generic;
using Engine.Entities;
using Xunit;

namespace Engine.Tests.Entities;

/// <summary>Records random commands, and compares the world with a simple model of its entities.</summary>
public class RandomCommandTests
{
    sealed class Expected
    {
        /// <summary>
        /// Null means that the entity lacks the component. The same holds for members and link.
        /// </summary>
        public float? height;
        public bool isEnabled;
        public List<int>? members;
        public string? link;
        /// <summary>
        /// A dead entity stays in the model only while hasView is true, as the cleanup component
        /// keeps it in existence.
        /// </summary>
        public bool hasView, isDead;
    }

    readonly Dictionary<Entity, Expected> _expected = [];
    readonly List<Entity> _entities = [];
    readonly Random _random = new(1);

    [Fact]
    public void Playback_has_the_same_result_as_the_model() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        using CommandBuffer commands = world.Commands();
        var changes = new List<Action>();
        // Until the first pick, commands go to the default entity. It isn't in the model, so their
        // delegates do nothing.
        Entity entity = default;
        for (int step = 0; step < 10_000; step++)
        {
            // Often keeps the entity, because consecutive commands on the same entity are played back together.
            if (_entities.Count > 0 && _random.Next(4) == 0) entity = _entities[_random.Next(_entities.Count)];
            changes.Add(Record(commands, entity, step));
            if (_random.Next(30) != 0) continue;
            commands.Playback();
            // The delegates look up their entity when they run, not when they are recorded. A
            // destroy therefore cancels later changes of the same batch, as it does in the world.
            foreach (Action change in changes) change();
            changes.Clear();
            Compare(world);
            // Forgets about half of the entities that are gone. The others stay, so later commands
            // also address entities that no longer exist.
            _entities.RemoveAll(gone => !_expected.ContainsKey(gone) && _random.Next(2) == 0);
        }
    });

    /// <summary>Records a random command and returns the same change for the model.</summary>
    Action Record(CommandBuffer commands, Entity entity, int value)
    {
        Action Change(Action<Expected> change) => () =>
        {
            if (_expected.TryGetValue(entity, out Expected? e)) change(e);
        };
        switch (_random.Next(12))
        {
            case 0 or 1:
                Entity made = commands.Create();
                _entities.Add(made);
                return () => _expected[made] = new Expected();
            case 2:
                commands.Destroy(entity);
                return Change(e =>
                {
                    // The new Expected drops the height, members and link, because only cleanup
                    // components survive.
                    if (e.hasView) _expected[entity] = new Expected { hasView = true, isDead = true };
                    else _expected.Remove(entity);
                });
            case 3 or 4:
                commands.Add(entity, new Height { offset = value });
                return Change(e =>
                {
                    if (e.isDead) return;
                    // Only a newly added Height starts enabled. Setting the value of an existing
                    // one keeps its enabled state.
                    if (e.height is null) e.isEnabled = true;
                    e.height = value;
                });
            case 5:
                commands.SetEnabled<Height>(entity, value % 2 == 0);
                // Step 8 enables and step 7 disables. Without a Height the result doesn't matter,
                // since Compare ignores it and adding one sets it anew.
                return Change(e => e.isEnabled = e.height is not null && value % 2 == 0);
            case 6:
                commands.Remove<Height>(entity);
                return Change(e => e.height = null);
            case 7:
                commands.AddBuffer(entity, [new Member { slot = value }]);
                // Replaces an existing list, so adding a buffer twice leaves one element.
                return Change(e => e.members = e.isDead ? null : [value]);
            case 8:
                commands.Append(entity, new Member { slot = value });
                return Change(e => e.members?.Add(value));
            case 9:
                commands.Add(entity, new SceneLink { text = $"{value}" });
                return Change(e => e.link = e.isDead ? null : $"{value}");
            case 10:
                commands.Add<ViewState>(entity);
                return Change(e => e.hasView = true);
            default:
                commands.Remove<ViewState>(entity);
                commands.Remove<SceneLink>(entity);
                return Change(e =>
                {
                    e.hasView = false;
                    e.link = null;
                    if (e.isDead) _expected.Remove(entity);
                });
        }
    }

    void Compare(World world)
    {
        int living = 0;
        foreach (Entity entity in _entities)
        {
            bool exists = _expected.TryGetValue(entity, out Expected? e);
            Assert.Equal(exists, world.Exists(entity));
            if (!exists) continue;
            if (!e!.isDead) living++;
            Assert.Equal(!e.isDead, world.Everything.Matches(entity));
            Assert.Equal(e.height, world.TryGet(entity, out Height height) ? height.offset : null);
            if (e.height is not null) Assert.Equal(e.isEnabled, world.IsEnabled<Height>(entity));
            Assert.Equal(e.link, world.TryGet(entity, out SceneLink link) ? link.text : null);
            Assert.Equal(e.hasView, world.Has<ViewState>(entity));
            Assert.Equal(e.members is not null, world.Has<Member>(entity));
            for (int i = 0; i < e.members?.Count; i++) Assert.Equal(e.members[i], world.Buffer<Member>(entity)[i].slot);
        }
        // Counts only living entities, because Everything leaves out those kept by a cleanup
        // component.
        Assert.Equal(living, world.Everything.Count);
    }
}
