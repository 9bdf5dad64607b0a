/*
 * Checks the storage of entities and components: values that survive moves, versions of reused
 * entities, the meaning of query filters, iteration over chunks, cleanup components and templates.
 * The tests change a world directly, without systems or command buffers, and then read it back
 * through single entities, queries or chunks. InWorld gives each test its own world and compares
 * the number of native allocations before and after, so a test also fails if its world leaves
 * native memory behind.
 */
using System;
using System.Collections.Generic;
using Engine.Entities;
using Xunit;

namespace Engine.Tests.Entities;

public class WorldTests
{
    static void InWorld(Action<World> test) => TestEngine.Run(() =>
    {
        int before = NativeHeap.livingCount;
        // The using statement ends here, because the world must be disposed before the allocations
        // are counted again.
        using (var world = new World("test")) test(world);
        Assert.Equal(before, NativeHeap.livingCount);
    });

    [Fact]
    public void Components_keep_their_values_while_others_are_added_and_removed() => InWorld(world =>
    {
        var entities = new Entity[1000];
        // The different divisors give the entities many combinations of components, so adding and
        // removing moves them between archetypes while their neighbours have to stay intact.
        for (int i = 0; i < entities.Length; i++)
        {
            entities[i] = world.Create();
            world.Add(entities[i], new Speed { value = i });
            if (i % 2 == 0) world.Add(entities[i], new Height { offset = -i });
            if (i % 3 == 0) world.Add<Selected>(entities[i]);
            if (i % 5 == 0) world.AddBuffer<Member>(entities[i]).Add(new Member { entity = entities[i], slot = i });
            if (i % 7 == 0) world.Add(entities[i], new SceneLink { text = $"{i}" });
        }
        for (int i = 0; i < entities.Length; i += 4) world.Destroy(entities[i]);
        for (int i = 1; i < entities.Length; i += 4) world.Remove<Speed>(entities[i]);
        // For example, 42 survives, since 42 % 4 is 2, and keeps its Speed 42 and Height -42. It
        // has Selected and the link "42", as 3 and 7 divide it, but no Member buffer. 45 lost its
        // Speed, since 45 % 4 is 1, but has kept its buffer.
        for (int i = 0; i < entities.Length; i++)
        {
            Entity entity = entities[i];
            Assert.Equal(i % 4 != 0, world.Exists(entity));
            if (i % 4 == 0) continue;
            Assert.Equal(i % 4 != 1, world.TryGet(entity, out Speed speed));
            if (i % 4 != 1) Assert.Equal(i, speed.value);
            if (i % 2 == 0) Assert.Equal(-i, world.Get<Height>(entity).offset);
            Assert.Equal(i % 3 == 0, world.Has<Selected>(entity));
            if (i % 5 == 0) Assert.Equal(new Member { entity = entity, slot = i }, world.Buffer<Member>(entity)[0]);
            if (i % 7 == 0) Assert.Equal($"{i}", world.Get<SceneLink>(entity).text);
        }
    });

    [Fact]
    public void A_reference_to_a_destroyed_entity_never_finds_the_next_one() => InWorld(world =>
    {
        Entity first = world.Create("first");
        world.Destroy(first);
        // Destroying the entity again must do nothing. The version checked below has risen by one,
        // not by two.
        world.Destroy(first);
        Entity second = world.Create();
        // The index is used again, and only the version tells the two entities apart.
        Assert.Equal((first.Index, first.Version + 1), (second.Index, second.Version));
        Assert.False(world.Exists(first));
        Assert.False(world.Exists(Entity.Null));
        // The name of the previous entity with this index must not carry over.
        Assert.Equal("", world.NameOf(second));
        Assert.Throws<ArgumentException>(() => world.Add<Selected>(first));
    });

    [Fact]
    public void New_components_are_zero_and_enabled() => InWorld(world =>
    {
        // Lists Height twice, which must be accepted. The second archetype below has the same
        // types in another order, so the new entity can take over the storage in which the old one
        // left its values.
        Entity old = world.Create(world.Archetype(typeof(Height), typeof(Gun), typeof(Member), typeof(Height)));
        world.Get<Height>(old).offset = 3;
        world.SetEnabled<Height>(old, false);
        world.SetEnabled<Gun>(old, false);
        world.Destroy(old);
        Entity entity = world.Create(world.Archetype(typeof(Member), typeof(Height), typeof(Gun)));
        Assert.Equal(0, world.Get<Height>(entity).offset);
        Assert.True(world.IsEnabled<Height>(entity) && world.IsEnabled<Gun>(entity));
        // A managed component starts as null. The world doesn't construct an object for it.
        Assert.Null(world.Get<Gun>(entity));
        Assert.Equal(0, world.Buffer<Member>(entity).Length);
    });

    [Fact]
    public void Queries_distinguish_missing_disabled_and_enabled_components() => InWorld(world =>
    {
        // The results use "+" for an enabled Height, "-" for a disabled one and "0" for a missing
        // one. All and Any need an enabled component, and None accepts a disabled or missing one.
        // Present ignores the enabled state, while Absent only accepts entities without the
        // component.
        Entity enabled = world.Create(world.Archetype(typeof(Speed), typeof(Height)));
        Entity disabled = world.Create(world.Archetype(typeof(Speed), typeof(Height)));
        Entity without = world.Create(world.Archetype(typeof(Speed)));
        world.SetEnabled<Height>(disabled, false);
        (Query Query, string Expected)[] cases =
        [
            (world.Query().All<Speed>().Build(), "+-0"),
            (world.Query().All<Speed, Height>().Build(), "+"),
            (world.Query().All<Speed>().None<Height>().Build(), "-0"),
            (world.Query().Disabled<Height>().Build(), "-"),
            (world.Query().Present<Height>().Build(), "+-"),
            (world.Query().All<Speed>().Absent<Height>().Build(), "0"),
            (world.Query().Any<Height, Selected>().Build(), "+"),
            (world.Query().Any<Height, Speed>().Build(), "+-0"),
        ];
        foreach ((Query query, string expected) in cases)
        {
            string found = (query.Matches(enabled) ? "+" : "") + (query.Matches(disabled) ? "-" : "") + (query.Matches(without) ? "0" : "");
            Assert.Equal(expected, found);
            // Matching single entities, counting and listing have to agree for the same query.
            Assert.Equal(expected.Length, query.Count);
            Assert.Equal(expected.Length, query.ToEntities(Allocator.Temporary).Length);
        }
    });

    [Fact]
    public void Entities_may_change_while_they_are_visited_one_by_one() => InWorld(world =>
    {
        Archetype archetype = world.Archetype(typeof(Height));
        Entity[] entities = [world.Create(archetype), world.Create(archetype), world.Create(archetype), world.Create(archetype)];
        List<Entity> visited = [];
        foreach (Entity entity in world.Query().All<Height>().Build().OneByOne())
        {
            visited.Add(entity);
            // Only the first visit makes changes, so that the new entities don't add more.
            if (visited.Count > 1) continue;
            world.Destroy(entities[1]);
            world.SetEnabled<Height>(entities[2], false);
            // Makes the storage grow in the middle of the iteration. The new entities match the
            // query, but must not be visited.
            for (int i = 0; i < 300; i++) world.Create(archetype);
        }
        // The second entity was destroyed and the third disabled before their turn, so both are
        // skipped.
        Assert.Equal([entities[0], entities[3]], visited);
    });

    [Fact]
    public void Chunks_enumerate_only_enabled_rows_and_runs() => InWorld(world =>
    {
        var random = new Random(3);
        Archetype archetype = world.Archetype(typeof(Height));
        var entities = new Entity[1000];
        for (int i = 0; i < entities.Length; i++) entities[i] = world.Create(archetype);
        Query query = world.Query().All<Height>().Build();
        // Round 0 has runs of one entity, of which about 1 in 50 is enabled. Round 49 has runs of
        // up to 392 entities and enables all of them, so chunks range from almost empty to full.
        for (int round = 0; round < 50; round++)
        {
            // Enables or disables random runs of neighbouring entities. Later rounds have longer runs and enable more entities, on average.
            for (int i = 0; i < entities.Length;)
                for (int end = Math.Min(entities.Length, i + 1 + random.Next(round * 8)), isOn = random.Next(50) <= round ? 1 : 0; i < end; i++)
                    world.SetEnabled<Height>(entities[i], isOn != 0);
            // Matches tests each entity on its own and serves as the reference. The entities never
            // move between archetypes, so the chunks return them in the order of creation.
            var expected = Array.FindAll(entities, query.Matches);
            var rows = new List<Entity>();
            var runs = new List<Entity>();
            foreach (Chunk chunk in query)
            {
                // FirstIndex is the number of matching rows in the chunks before this one, not a
                // position in the storage.
                Assert.Equal(rows.Count, chunk.FirstIndex);
                foreach (int i in chunk) rows.Add(chunk.Entities[i]);
                // A run includes start and excludes end, like a range in C#.
                foreach ((int start, int end) in chunk.Runs) runs.AddRange(chunk.Entities[start..end]);
            }
            Assert.Equal(expected, rows);
            Assert.Equal(expected, runs);
        }
    });

    [Fact]
    public void Cleanup_components_outlive_their_entity() => InWorld(world =>
    {
        // Matches the entity only after it was destroyed, because Speed is then gone while Bound
        // is still there.
        Query remains = world.Query().Present<Bound>().Absent<Speed>().Build();
        Entity entity = world.Create(world.Archetype(typeof(Speed), typeof(Bound), typeof(ViewState)));
        world.Buffer<Bound>(entity).Add(new Bound { effect = entity });
        Assert.True(world.Everything.Matches(entity) && remains.IsEmpty);

        world.Destroy(entity);
        // Destroying it again must not remove the cleanup components.
        world.Destroy(entity);
        Assert.True(world.Exists(entity) && !world.Everything.Matches(entity) && remains.Matches(entity));
        Assert.Equal(entity, world.Buffer<Bound>(entity)[0].effect);
        world.Add<Selected>(entity); // the entity is destroyed, so adding has no effect
        // ViewState is still there, so the entity continues to exist. Only the removal of the last
        // cleanup component ends it.
        world.Remove<Bound>(entity);
        Assert.True(world.Exists(entity));
        world.Remove<ViewState>(entity);
        Assert.False(world.Exists(entity));

        // A living entity isn't destroyed when its last cleanup component is removed.
        Entity living = world.Create(world.Archetype(typeof(ViewState)));
        world.Remove<ViewState>(living);
        Assert.True(world.Everything.Matches(living));
    });

    [Fact]
    public void Instances_have_all_components_except_Template() => InWorld(world =>
    {
        Entity template = world.Create(world.Archetype(typeof(Template), typeof(Height), typeof(Member), typeof(SceneLink)));
        world.Get<Height>(template).offset = 2;
        world.SetEnabled<Height>(template, false);
        world.Buffer<Member>(template).Add(new Member { slot = 5 });
        var link = new SceneLink();
        world.Set(template, link);
        Query query = world.Query().Present<Height>().Build();
        // The template has a Height, but queries skip entities with the component Template.
        Assert.True(query.IsEmpty);

        Entity instance = world.Instantiate(template);
        Assert.True(query.Matches(instance) && !query.Matches(template));
        Assert.Equal(2, world.Get<Height>(instance).offset);
        Assert.False(world.IsEnabled<Height>(instance));
        // The instance has its own copy of the buffer, so this must not change the template.
        world.Buffer<Member>(instance)[0].slot = 6;
        Assert.Equal(5, world.Buffer<Member>(template)[0].slot);
        // Managed components are shared: template and instance refer to the same object, which
        // stays available after the template is destroyed.
        Assert.Same(link, world.Get<SceneLink>(instance));
        world.Destroy(template);
        Assert.Same(link, world.Get<SceneLink>(instance));
        // Destroyed but still existing, because of its ViewState. Such an entity can't be
        // instantiated, just like one that is gone or null.
        Entity remains = world.Create(world.Archetype(typeof(ViewState)));
        world.Destroy(remains);
        foreach (Entity gone in (Entity[])[template, remains, Entity.Null]) Assert.Throws<ArgumentException>(() => world.Instantiate(gone));
    });
}
