/*
 * Checks how a spawner distributes animals, replaces them after their last loop and gives them
 * back to the pool, and how an animal's parts are kept above the ground. `Spawner` builds the same
 * scene for all tests: a flat map, a pool, a hidden template and a spawner that places its animals
 * on activation. The tests then play the part of time themselves: `OnTimeOver` ends one loop of an
 * animal, and `TestEngine.Frame` lets delayed creation and destruction happen.
 */
using System.Linq;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.Ambient;

public class AnimalTests
{
    static TerrainAnimalSpawner Spawner(float density, bool isResident = false)
    {
        TrafficTests.Begin();
        Framework.Nav.Init(Maps.Flat(64));
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        TerrainAnimal template = new SceneObject("gull", typeof(PlayableDirector), typeof(TerrainAnimal)).GetComponent<TerrainAnimal>()!;
        template.Director.playableAsset = new TimelineAsset();
        // Equal limits take the chance out of the number of loops: an animal lives for exactly
        // two.
        template.loopTimes = new Vector2Int(2, 2);
        template.sceneObject.SetActive(false);
        // The sleeper is added after the template was deactivated, so that the template doesn't
        // record itself. The list is static and still holds entries of earlier tests, so it's
        // cleared as well.
        template.sceneObject.AddComponent<Terrain.Sleeper>();
        Terrain.Sleeper.woken.Clear();
        var spawnerObject = new SceneObject("place");
        spawnerObject.SetActive(false);
        spawnerObject.transform.position = new Vector3(32, 3, 32);
        // The radius of the disc is half of the longer side: 10 / 2 = 5.
        spawnerObject.AddComponent<BoxCollider>().size = new Vector3(10, 1, 6);
        // The list of templates also gets a null entry, which the spawner must cope with.
        TerrainAnimalSpawner spawner = spawnerObject.AddComponent<TerrainAnimalSpawner>();
        (spawner.density, spawner.isResident, spawner.animalTemplates) = (density, isResident, [null!, template]);
        // The spawner places its animals when it becomes active, so its fields have to be set
        // before.
        spawnerObject.SetActive(true);
        return spawner;
    }

    static TerrainAnimal[] Living(TerrainAnimalSpawner spawner) => spawner.GetComponentsInChildren<TerrainAnimal>();

    /// <summary>
    /// Even a density of 0 gives one animal.
    /// </summary>
    [Theory]
    [InlineData(0.1f, 3)]
    [InlineData(0.01f, 1)]
    [InlineData(0, 1)]
    public void A_spawner_places_animals_in_a_disc_at_some_distance_from_each_other(float density, int count) => TestEngine.Run(() =>
    {
        TerrainAnimalSpawner spawner = Spawner(density);
        TerrainAnimal[] animals = Living(spawner);
        Assert.Equal((5f, count), (spawner.Radius, animals.Length));
        // The animals were activated at their final positions.
        Assert.Equal(animals.Select(static one => one.transform.TransformPoint(Vector3.forward)), Terrain.Sleeper.woken);
        foreach (TerrainAnimal one in animals)
        {
            Assert.InRange((one.transform.position - spawner.transform.position).magnitude, 0, 5);
            Assert.DoesNotContain(animals, other => other != one && (other.transform.position - one.transform.position).magnitude < 1.5f);
        }
        spawner.sceneObject.SetActive(false);
        // Animals are destroyed with a delay, so a frame must pass before even the inactive ones
        // are gone.
        TestEngine.Frame();
        Assert.Empty(spawner.GetComponentsInChildren<TerrainAnimal>(true));
    });

    [Fact]
    public void Animals_are_replaced_after_their_last_loop_unless_resident() => TestEngine.Run(() =>
    {
        TerrainAnimalSpawner spawner = Spawner(0);
        TerrainAnimal animal = Living(spawner).Single();
        animal.OnTimeOver();
        Assert.Single(Living(spawner));
        animal.OnTimeOver();
        Assert.Empty(Living(spawner));
        // The replacement comes with a delay: it's still missing after 0.75 seconds and present
        // after 1.5.
        TestEngine.Frame(0.75f);
        Assert.Empty(Living(spawner));
        TestEngine.Frame(0.75f);
        Assert.Single(Living(spawner));

        spawner = Spawner(0, isResident: true);
        TerrainAnimal resident = Living(spawner).Single();
        // Five loops are more than the two allowed, but a resident animal ignores the limit.
        for (int i = 0; i < 5; i++) resident.OnTimeOver();
        Assert.True(resident.isActiveAndEnabled);
        // A resident animal is still replaced if something else destroys it.
        Object.DestroyNow(resident.sceneObject);
        TestEngine.Frame(1);
        Assert.Single(Living(spawner));
    });

    [Fact]
    public void Animals_return_to_the_pool_with_their_spawner() => TestEngine.Run(() =>
    {
        TerrainAnimalSpawner template = Spawner(0.1f);
        // `Single` succeeds only because the spawner has removed the null entry from its list by
        // now.
        SceneObject animal = template.animalTemplates.Single().sceneObject;
        template.sceneObject.SetActive(false);
        TestEngine.Frame(); // a disabled spawner destroys its animals instead of returning them to the pool
        Assert.False(SceneObjectPool.HasFree(animal));
        SceneObject spawnerObject = SceneObjectPool.Alloc(template.sceneObject);
        Assert.Equal(3, Living(spawnerObject.GetComponent<TerrainAnimalSpawner>()!).Length);
        SceneObjectPool.Release(spawnerObject);
        Assert.True(SceneObjectPool.HasFree(animal));
        // The new spawner needs three animals and the pool has the three returned ones, so none
        // remains free.
        SceneObjectPool.Alloc(template.sceneObject);
        Assert.False(SceneObjectPool.HasFree(animal));
    });

    /// <summary>For example, the parent is hidden while the camera is high above it.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Animals_continue_after_their_parent_was_hidden(bool isSeenAtFirst) => TestEngine.Run(() =>
    {
        TerrainAnimalSpawner spawner = Spawner(0);
        SceneObject near = new("near");
        TerrainAnimal template = spawner.animalTemplates[0];
        // The director doesn't start by itself, so the animal has to make it play, also after
        // being shown again.
        template.Director.playOnAwake = false;
        // The spawner is disabled while its parent for the animals changes, so that enabling it
        // places them under `near`.
        spawner.enabled = false;
        spawner.content = near.transform;
        near.SetActive(isSeenAtFirst);
        spawner.enabled = true;
        near.SetActive(false);
        TestEngine.Frame();
        near.SetActive(true);
        TestEngine.Frame();
        TerrainAnimal animal = near.GetComponentInChildren<TerrainAnimal>()!;
        Assert.Equal(PlayState.Playing, animal.Director.state);
        // The animal still ends after two loops, so hiding it neither used up loops nor added any.
        for (int i = 0; i < 2; i++) animal.OnTimeOver();
        Assert.Null(near.GetComponentInChildren<TerrainAnimal>());
    });

    /// <summary>
    /// A part at height 5 is pulled down to the ground unless `cantFall` is set. A part at -2 is
    /// raised to 0 even then.
    /// </summary>
    [Theory]
    [InlineData(false, 5, 0)]
    [InlineData(true, 5, 5)]
    [InlineData(true, -2, 0)]
    public void Animal_parts_stay_on_the_ground_or_above_it(bool mayFly, float height, float kept) => TestEngine.Run(() =>
    {
        TerrainAnimal animal = Living(Spawner(0)).Single();
        Transform part = new SceneObject("part").transform;
        var asset = new TransformTrackClip { End = new() { localPosition = new Vector3(1, height, 2) } };
        var track = new TransformTrack { clips = [new TimelineClip { duration = 1, asset = asset }] };
        animal.Director.SetGenericBinding(track, part);
        // The three frames of one second go beyond the clip's length of 1, so `Hold` is needed to
        // keep its end position. The second, empty entry of the list must do no harm.
        animal.Director.Play(new TimelineAsset { tracks = [track] }, DirectorWrapMode.Hold);
        (animal.cantFall, animal.adaptiveAltitudeObjects) =
            (mayFly, [new() { adaptiver = part.sceneObject, sampler = part.sceneObject }, new()]);
        for (int i = 0; i < 3; i++) TestEngine.Frame(1);
        Assert.Equal(new Vector3(1, kept, 2), part.position);
    });
}
