/*
 * Drives unit groups, single units, tower guns and march lines from Lua and compares the returned
 * values, as text joined by " | ", with the expected string of the row. The test method first sets
 * up entities and gameplay, then ScriptLines.Values runs LOCALS together with the script. Many
 * rows pass wrong arguments on purpose and expect the exact error text, so a change to an overload
 * or a message shows up here.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that command groups.</summary>
public class GroupApiTests
{
    /// <summary>
    /// C puts a component on a new scene object, so rows do not share components. The group
    /// function fixes the values that later rows expect back: the name 'Teal' and z = 3 from V3(1,
    /// 2, 3).
    /// </summary>
    const string LOCALS = """
        local N, V3, U = Norq, Engine.Vector3, Norq.Gameplay.UnitGroup
        local here = Engine.Quaternion.identity
        local function C(T) return Engine.SceneObject('x'):AddComponent(T) end
        local function group() return U:Create(V3(1, 2, 3), here, 'Teal') end
        """;

    /// <summary>
    /// Lua cuts a call in the middle of a return list to one value, nil if it returns nothing, but
    /// a last call that returns nothing adds no text. That is why the row ending in
    /// UpdatePlacementsToSquare lists five expressions and expects four texts. March with a speed
    /// returns nothing, hence the 0 from select('#'), while March with just a position returns
    /// true. A colour component goes in as 1 and comes back as 255.0. CreateUnits accepts 0 to
    /// 65536, so -1 and 999999999 both raise errors.
    /// </summary>
    [Theory]
    [InlineData("""
        local g = U:Create(V3(1,2,3), here)
        U:SetColor(g, Engine.Color(1,0,0,1))
        local c = U:GetColor(g)
        local f, d, t, p = U:TryGetDestination(g)
        U:Remove(g)
        return c.r, c.a, f, t, p, U:GetRadius(g), (select('#', U:March(g, 1, V3(0,0,0), false))), E(U.Create, U)
        """,
        "255.0 | 255.0 | false | 0.0 | false | 0.0 | 0 | failed to match arguments of method UnitGroupSystem::Create")]
    [InlineData("""
        return E(U.Create, U, nil), E(U.Create, U, 1, 2, 3, 4):match('failed to match'),
            E(U.Attack, U, {1, 1}, group()):match('Entity expected, got TABLE'), E(U.March, U, group(), 1, V3(0, 0, 0))
        """,
        "System.NullReferenceException: Value cannot be null. (Parameter 'transform') | failed to match | "
        + "Entity expected, got TABLE | failed to match arguments of method UnitGroupSystem::March")]
    [InlineData("""
        local g = group()
        U:Idle(g, nil)
        U:Idle(g)
        U:Idle(g, V3(5, 0, 5))
        local t = U:GetTransform(g)
        return t.name, t.position.z, U:IsArrive(g), U:March(g, V3(9, 9, 9)),
            U:IsVisibleUnderWarMask(g), U:CountAliveMembers(g)
        """, "Teal | 3.0 | true | false | true | 0")]
    [InlineData("""
        local g, e = group(), U.onAttackEffect
        U.onAttackEffect = nil
        local none = U.onAttackEffect
        U.onAttackEffect = e
        return none, e == U.onAttackEffect, U:SetHealthRatio(g, 0/0),
            U:UpdatePlacementsRandom(g), U:UpdatePlacementsToSquare(g, true)
        """, "nil | true | nil | nil")]
    [InlineData("""
        local e = C(N.PveBattleUnitGroup):GetHandle()
        return e.Index, N.PlaceholderUnit.GetTranslation(e), E(N.SoldierUnit.Create, e, nil, 1)
        """, "0.0 | (0.00, 0.00, 0.00) | failed to match arguments of method SoldierUnit::Create")]
    [InlineData("""
        local r, f = C(N.UnitGroupCustomRenderer), function() end
        r.init = f
        local d = r.init
        r.init = f
        r.dispose = f
        r:Track(group(), true)
        return type(d), rawequal(d, r.init), r.dispose ~= nil, N.UnitGroupCustomRenderer.WarMaskFilter.INSIDE
        """, "userdata | true | true | 1")]
    [InlineData("""
        local g, p = C(N.TerrainEditor.TerrainTowerGun), C(N.TerrainEditor.TerrainPlaceholder)
        p.die = nil
        p:Death()
        g:Attack()
        return g.minRotationYInLocal, g.attackSpeed, p.idle, p.die, E(g.Attack, g, 1, 2)
        """, "-180.0 | 0.5 | Idle | nil | failed to match arguments of method TerrainTowerGun::Attack")]
    [InlineData("""
        local g = C(N.PveBattleUnitGroup)
        local e = g:Create(N.ArcadeTeam.ENEMY)
        local units = g:CreateUnits(3, nil)
        g:March(V3(1, 0, 1), 2)
        g:Patrol({V3(1, 0, 1), V3(2, 0, 2)}, 1)
        return units.Length or units.Count, g:IsIdle(), g:CreateUnit(nil, 1, 1, 5).Index,
            E(g.Patrol, g, {}):match('needs points'),
            E(g.Patrol, g, {V3(1, 1, 1), {}}):match('Vector3 expected, got TABLE'), E(g.CreateUnits, g, -1, nil) ~= false,
            E(g.CreateUnits, g, 999999999, nil):match('0 to %d+ units'), E(N.PveBattleUnit.Create, e, 1, nil)
        """,
        "3 | false | 0.0 | needs points | Vector3 expected, got TABLE | true | "
        + "0 to 65536 units | failed to match arguments of method PveBattleUnit::Create")]
    [InlineData("""
        local l = C(N.TerrainMarchLineRenderer)
        l:Setup({Engine.Vector2(0, 0), Engine.Vector2(4, 0)})
        l:UpdateLine(0, Engine.Vector2(0, 0))
        l:UpdateLineWithDistancePercent(0.5)
        return E(l.Setup, l, nil) ~= false, E(l.UpdateLineWithDistancePercent, l)
        """,
        "true | failed to match arguments of method TerrainMarchLineRenderer::UpdateLineWithDistancePercent")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        // Groups and units are passed around as entities, so entity support is set up before
        // gameplay and before a script creates one.
        Framework.InitializeEntities();
        // LOCALS reads Norq.Gameplay.UnitGroup in its first line, so gameplay must be initialized
        // by then. The test keeps no reference to the instance; scripts reach the group system by
        // that name.
        new Gameplay().OnInitialize();
        // The comparison covers the whole joined text, including number formats such as 0.0 for a
        // float against 0 for an integer.
        Assert.Equal(results, ScriptLines.Values(LOCALS, script));
    });
}
