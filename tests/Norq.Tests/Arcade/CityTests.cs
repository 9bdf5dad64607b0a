/*
 * Builds small scenes in code and checks two sides of the tutorial city: static lookups that
 * search below a root transform, and RenovateCity, which hides old objects and restyles new ones
 * around a centre. Both test bodies run inside TestEngine.Run. Objects that must start inactive
 * are switched off before their component is added, and a changed radius is judged only after
 * TestEngine.Frame.
 */
using System.Linq;
using Engine;
using Norq.CityTutorials;
using Xunit;

namespace Norq.Tests.Arcade;

/// <summary>The city in the game's tutorial.</summary>
public class CityTests
{
    [Fact]
    public void Scripts_find_authored_buildings_interactors_and_enemies() => TestEngine.Run(() =>
    {
        Transform root = new SceneObject("city").transform;
        T Add<T>(bool isOn, Transform? parent = null) where T : Component
        {
            var place = new SceneObject("place");
            place.transform.SetParent(parent != null ? parent : root);
            place.SetActive(isOn);
            return place.AddComponent<T>();
        }
        CityBuildingData locked = Add<CityBuildingData>(false), free = Add<CityBuildingData>(false);
        // Active itself but placed below the inactive free, so the lookup must search deeper than
        // the root's children and through inactive parents.
        CityBuildingData below = Add<CityBuildingData>(true, free.transform);
        locked.sceneObject.AddComponent<UnlockConditionBehaviour>();
        below.sceneObject.AddComponent<UnlockConditionBehaviour>();
        locked.BuildingType = free.BuildingType = below.BuildingType = 4;
        below.Order = 2;
        // For order 0, free is expected although locked comes first; free has no
        // UnlockConditionBehaviour. below has one and is still returned for order 2, where nothing
        // else matches.
        Assert.Equal([free, below, null], new[] { 0, 2, 3 }.Select(order => CityBuildingData.GetBuildingData(root, 4, order)));

        CityInteractData hidden = Add<CityInteractData>(false), seen = Add<CityInteractData>(true);
        (hidden.Config.ID, seen.Config.ID) = (9, 9);
        // Both interactors have ID 9. The default call passes over the inactive one, and the third
        // argument admits it.
        Assert.Same(seen.transform, CityInteractData.GetInteractor(root, 9));
        Assert.Same(hidden.transform, CityInteractData.GetInteractor(root, 9, true));
        Assert.Null(CityInteractData.GetInteractor(root, 8, true));

        CityEnemyData enemy = Add<CityEnemyData>(false);
        Assert.Equal([enemy], CityEnemyData.GetAllEnemyData(root));
        Assert.Empty(CityEnemyDenData.GetAllEnemyDenData(root));
    });

    [Fact]
    public void A_city_is_renovated_in_a_growing_circle() => TestEngine.Run(() =>
    {
        SceneObject House(string name, float x, Shader? shader = null)
        {
            var house = new SceneObject(name, typeof(MeshRenderer));
            // Target (0, 10) is compared with x and z. With z = 10 the distance equals x, and the
            // height of 5 must not count.
            house.transform.position = new Vector3(x, 5, 10);
            house.GetComponent<MeshRenderer>()!.sharedMaterials =
            [
                new Material(shader != null ? shader : Shader.Find("Engine/Lit")) { color = Color.red, mainTextureScale = new Vector2(2, 3) },
            ];
            return house;
        }
        SceneObject[] old = [House("near", 3), House("far", 4)];
        SceneObject fresh = House("new", 0);
        SceneObject plain = House("plain", 0, new Shader("Test/Plain", "#shader Test/Plain\n#pass Forward\nvoid main() {}"));
        Material reveal = new(Shader.Find("Engine/Unlit")) { renderQueue = 2100 };
        var site = new SceneObject("site");
        // The site stays off until radii, material and lists are set, so the component never
        // becomes active half configured.
        site.SetActive(false);
        RenovateCity city = site.AddComponent<RenovateCity>();
        (city.Target, city.InOutRadius, city.OutInRadius) = (new Vector2(0, 10), 4, 6);
        city.VisibleMaterial = reveal;
        city.HideRoots.AddRange(old);
        city.ShowRoots.AddRange([fresh, plain]);
        site.SetActive(true);

        bool[] Show(float radius)
        {
            city.InOutRadius = radius;
            TestEngine.Frame();
            return [.. old.Select(house => house.activeSelf)];
        }
        // A house is hidden only while its distance is below InOutRadius: at 4, near (3) goes and
        // far (4) stays; at 3, near lies exactly on the edge and returns.
        Assert.Equal([[false, true], [false, false], [true, true]], new[] { Show(4), Show(4.5f), Show(3) });

        Material worn = fresh.GetComponent<MeshRenderer>()!.sharedMaterial!;
        Assert.Equal((2100, Color.red, new Vector2(2, 3)), (worn.renderQueue, worn.color, worn.mainTextureScale));
        Assert.Equal("Test/Plain", plain.GetComponent<MeshRenderer>()!.sharedMaterial!.shader!.name);
        var block = new PropertyBlock();
        foreach (SceneObject shown in new[] { fresh, plain })
        {
            shown.GetComponent<MeshRenderer>()!.GetPropertyBlock(block);
            // The radius is 3 because Show(3) was the last call.
            Assert.Equal(3, block.GetFloat(Shader.PropertyToID("_InOutRadius")));
            Assert.Equal(6, block.GetFloat(Shader.PropertyToID("_OutInRadius")));
            Assert.Equal(new Vector4(0, 10, 0, 0), block.GetVector(Shader.PropertyToID("_TargetCenter")));
        }
        // The test leaves both destroyed objects in HideRoots and ShowRoots, so the component has
        // to cope with dead entries.
        Object.DestroyNow(old[0]);
        Object.DestroyNow(fresh);
        Assert.Equal(0, TestEngine.Garbage());
    });
}
