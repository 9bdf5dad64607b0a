/*
 * Checks how scripts build unit groups, spawn units in them and change their health and energy,
 * and how wrong calls are reported. Each case is a script and its expected values, joined by bars.
 * The test sets up a scene, puts a shared Lua prelude before the script and compares the joined
 * text, so a case can use the prelude's locals N, g, troop, values and data without declaring
 * them.
 */
using Engine;
using Norq.Tests.Units;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that create and command groups of units.</summary>
public class ArcadeApiTests
{
    /// <summary>
    /// Worked numbers: two units made from a troop with health 9 give the group 18.0, and a member
    /// health ratio of 0.5 gives 4.5. Energy is a whole number, so 2.9 is stored as 2. Null data
    /// matters only when a unit is really made: CreateUnits(0, nil, nil) returns an empty list,
    /// while a count of 1 raises a NullReference. After the five failing calls the leader's index
    /// is still 0.0, so none of them left a leader behind.
    /// </summary>
    [Theory]
    [InlineData("g:GetHandle().Index, g:IsAlive(), g:GetHealthRatio(), g:IsIdle(), g:GetLeader().Index", "0.0 | true | 1.0 | true | 0.0")]
    [InlineData("""
        return g:Create(N.ArcadeTeam.ENEMY).Index > 0, g:CreateUnits(0, nil, nil).Count,
            g:CreateUnits(2, data, troop).Count, N.ArcadeUnit.GetHealth(g:GetHandle())
        """, "true | 0 | 2 | 18.0")]
    [InlineData("E(g.March, g), E(g.Patrol, g, {}):match('needs points'), E(g.CreateUnit, g), g:IsIdle()",
        "failed to match arguments of method ArcadeUnitGroup::March | needs points | "
        + "failed to match arguments of method ArcadeUnitGroup::CreateUnit | true")]
    [InlineData("""
        local e, none = g:Create(0), {}
        local faults = {
            function() g:Patrol(nil) end,
            function() g:CreateUnit(data, nil) end,
            function() g:CreateUnits(1, nil, troop) end,
            function() N.ArcadeSoldierUnit.Create(e, nil, troop.data, Engine.Color(1, 1, 1, 1)) end,
            function() g:CreateTowerGuns(nil) end,
        }
        for i, f in ipairs(faults) do
            none[i] = E(f):match('NullReference')
        end
        return #none, g:GetLeader().Index
        """, "5 | 0.0")]
    [InlineData("""
        return E(N.ArcadeUnitGroup.Bake, nil, 1):match('NullReference'),
            E(N.ArcadeUnitGroup.Bake, 1), E(N.ArcadeSoldierUnit.Create, 1, 2)
        """,
        "NullReference | failed to match arguments of method ArcadeUnitGroup::Bake | "
        + "failed to match arguments of method ArcadeSoldierUnit::Create")]
    [InlineData("""
        local o = Engine.SceneObject('o')
        local a = o:AddComponent(N.ArcadeUnitGroupAuthoring)
        a.platoons = nil
        return E(N.ArcadeUnitGroup.Bake, a, 1):match('NullReference'), o:GetComponent(N.ArcadeUnitGroup)
        """, "NullReference | nil")]
    [InlineData("""
        local e = g:Create(0)
        local one = N.ArcadeSoldierUnit.Create(e, data, troop.data, Engine.Color(1, 1, 1, 1), 300)
        N.ArcadeUnit.SetEnergy(one, 2.9)
        N.ArcadeUnit.SetMemberHealthRatio(one, 0.5)
        N.ArcadeBattleField.CreateTargetUnitDamageEvent(one, -1)
        N.ArcadeBattleField.CreateBattleEvent(e, N.ArcadeBattleEventType.ADD_EN, 0, Engine.Vector3(0, 0, 0), 1, 1, 1)
        return N.ArcadeUnit.GetEnergy(one), N.ArcadeUnit.GetMemberHealth(one),
            g:GetLeader().Index == one.Index, N.ArcadeUnit.GetEnergy(e)
        """, "2 | 4.5 | true | 0")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        // The prelude finds this object by its name and takes the unit data from its component, so
        // the object must exist before the script runs.
        new SceneObject("place").AddComponent<ArcadeBuildingAuthoring>().data = new UnitData();
        // Reading troop.data gives a copy, so the prelude changes the health in a local and
        // assigns it back; without the last line the troop's health would stay unchanged.
        Assert.Equal(results, ScriptLines.Values("""
            local N = Norq
            local g, troop = Engine.SceneObject('g'):AddComponent(N.ArcadeUnitGroup), N.ArcadePveTroopData()
            local values, data = troop.data, Engine.SceneObject.Find('place'):GetComponent(N.ArcadeBuildingAuthoring).data
            values.health = 9
            troop.data = values
            """, script));
    });
}
