/*
 * Checks that scripts can read, write and copy the components and data objects that describe
 * units, troops, dungeons, cities and cutscenes. Each case runs in its own engine run as a script
 * behind the shared LOCALS, and its return values are compared as one text joined by bars. The
 * cases mostly probe the border between Lua and C#: which values are copied and which are shared,
 * how numbers are converted, what nil does to a field, and which message a wrong argument list
 * gives.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use components which authors place in scenes.</summary>
public class AuthoringApiTests
{
    /// <summary>
    /// Lua lines put before each case's script, whose locals the script can then use. C makes a new
    /// scene object on each call, so two components made with it never sit on the same object
    /// unless the script adds one itself. A script that needs the object's transform or a sibling
    /// component reaches it through the component that C returns.
    /// </summary>
    const string LOCALS = """
        local N, V2, V3, SO = Norq, Engine.Vector2, Engine.Vector3, Engine.SceneObject
        local function C(T) return SO('x'):AddComponent(T) end
        """;

    /// <summary>
    /// A building at (10, 0, 20) has the rectangle x 9, y 19, width 2, so it is centred on x and z.
    /// Numbers for whole-number fields lose their fraction: 2.9 becomes 2 and 0.7 becomes 0.
    /// ArcadeUnitData is copied when read through t.data, so t.data.health = 9 has no effect until
    /// the changed copy is assigned back, whereas platoons are shared objects: p stands in the list
    /// twice, and replacing the troop for key 3 shows in both places. A refused list such as {1}
    /// leaves the earlier, empty list in place.
    /// </summary>
    [Theory]
    [InlineData("""
        local d = N.ArcadeUnitData()
        d.health = 5
        local c = d:Copy()
        d.health = 7
        d.team = 2.9
        local b = C(N.ArcadeBuildingAuthoring)
        b.transform.position = V3(10,0,20)
        local r = b:GetRect()
        return c.health, d.health, d.team, r.x, r.y, r.width
        """, "5.0 | 7.0 | 2 | 9.0 | 19.0 | 2.0")]
    [InlineData("""
        local t = N.ArcadePveTroopData()
        t.data.health = 9
        local old, d = t.data.health, t.data
        d.health = 9
        t.data = d
        t.speedMinMax = V2(1, 2)
        return old, t.data.health, t.speedMinMax.y, t.nameKey
        """, "0.0 | 9.0 | 2.0 | nil")]
    [InlineData("E(N.ArcadeUnitData, 1), E(N.ArcadePveTroopData, 1), E(N.ArcadeUnitPlatoon, 1)",
        "failed to match arguments of constructor ArcadeUnitData | failed to match arguments of constructor ArcadePveTroopData | "
        + "failed to match arguments of constructor ArcadeUnitPlatoon")]
    [InlineData("""
        local g, p, t = C(N.ArcadeUnitGroupAuthoring), N.ArcadeUnitPlatoon(), N.ArcadePveTroopData()
        p.troopDataKey = 3
        g.platoons = {p, p}
        p.count = 5
        g:ReplacePlatoonTroopData(4, t)
        g:ReplacePlatoonTroopData(3, t)
        local e, n = g.platoons:GetEnumerator(), 0
        while e:MoveNext() do if rawequal(e.Current.troop, t) then n = n + 1 end end
        return n, g.platoons.Count, rawequal(g.platoons, g.platoons), g:GetComponent(N.ArcadeActor) ~= nil
        """, "2 | 2 | true | true")]
    [InlineData("""
        local g = C(N.ArcadeUnitGroupAuthoring)
        g.platoons = {}
        local ok = pcall(function() g.platoons = {1} end)
        local n = g.platoons.Count
        g.platoons = nil
        return n, ok, g.platoons, E(g.ReplacePlatoonTroopData, g, 1, nil):match('NullReference')
        """, "0 | false | nil | NullReference")]
    [InlineData("""
        local f = C(N.DungeonTroop).filters
        local one, again, has = f:Set('BOSS'), f:Set('BOSS'), f:Contains(N.ArcadeActor.FilterToID('BOSS'))
        return one, again, has, f:Remove('BOSS'), f:Remove('BOSS'), f:Set(-1), f:Contains(-1), f:GetEnumerator():MoveNext()
        """, "true | false | true | true | false | false | false | false")]
    [InlineData("""
        local f, a = C(N.DungeonTroop).filters, C(N.ArcadeActor)
        a:Set('PLAYER')
        return E(f.Contains, f, true), E(f.Contains, f), E(a.Set, a, a, 1), N.ArcadeActor.CountActorsWith(f),
            N.ArcadeActor.FilterToID(0) == N.ArcadeActor.FilterToID('PLAYER'), a:Contains('PLAYER')
        """,
        "bad argument #1 to 'ArcadeFilterContainer::Contains' (Int32 or String expected, got true) | "
        + "failed to match arguments of method ArcadeFilterContainer::Contains | "
        + "failed to match arguments of method ArcadeActor::Set | 1 | true | true")]
    [InlineData("""
        local t, e = C(N.DungeonTroop), C(N.DungeonLevelEntrance)
        t.troopIndex, t.id = 0.7, 3
        e:SetRoadActive(true)
        local shut = pcall(function() e.BoundingRadius = 1 end)
        return t.troopIndex, e.BoundingRadius, shut, C(N.DungeonLevel).maxCameraHeight,
            E(function() N.ArcadePveTroopData().speedMinMax = {1, 2} end) ~= false
        """, "0 | 8.0 | false | 5.0 | true")]
    [InlineData("""
        local Y = N.CityTutorials
        local root = SO('root')
        local e = C(Y.CityEnemyData)
        e.transform:SetParent(root.transform, false)
        local t = N.ArcadePveTroopData()
        e.arcade = t
        e.isMinion = nil
        return rawequal(e.arcade, t), e.isMinion, Y.CityEnemyData.GetAllEnemyData(root.transform).Count,
            Y.CityEnemyDenData.GetAllEnemyDenData(root.transform).Count,
            Y.CityBuildingData.GetBuildingData(root.transform, 1, 1)
        """, "true | false | 1 | 0 | nil")]
    [InlineData("""
        local Y = N.CityTutorials
        local d = C(Y.CityInteractData)
        local at = d.transform
        d.sceneObject:SetActive(false)
        local F = Y.CityInteractData.GetInteractor
        return F(at, 0), F(at, 0, true) == at, F(at, 0, nil), E(F, at),
            E(F, at, 0, true, 1), E(F, nil, 0):match('NullReference')
        """,
        "nil | true | nil | failed to match arguments of method CityInteractData::GetInteractor | "
        + "failed to match arguments of method CityInteractData::GetInteractor | NullReference")]
    [InlineData("""
        local a, b = C(N.CutsceneData), C(N.CutsceneData)
        b.staticPoints = a.staticPoints
        local same, no = rawequal(a.staticPoints, b.staticPoints), E(function() a.staticPoints = {} end) ~= false
        a.staticPoints = nil
        return same, no, a.staticPoints, b.staticPoints.Count,
            rawequal(N.CutsceneData.StaticPoint, N.CutsceneData_StaticPoint)
        """, "true | true | nil | 0 | true")]
    [InlineData("C(N.Arcade.ArcadeData).enabled, C(N.AllUnitDataNameRef).enabled", "true | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(LOCALS, script)));
}
