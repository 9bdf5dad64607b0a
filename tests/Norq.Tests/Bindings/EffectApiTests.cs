/*
 * Checks the hit data that Lua listeners receive from the attack event, and what scripts get when
 * a buff cannot be created. Both tests initialise the entities and then the gameplay systems
 * before any script runs, because the scripts use those systems.
 */
using Engine;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use the data of hits and buffs.</summary>
public class EffectApiTests
{
    /// <summary>
    /// The animation is kept in one byte: 300 wraps to 300 - 256 = 44, and 2.9 is cut to 2. The
    /// sputtering flag follows Lua's idea of truth, so 0 reads back as true and nil as false.
    /// </summary>
    [Theory]
    [InlineData("hit.animation = 300; return hit.animation, other.animation", "44 | 2")]
    [InlineData("hit.animation = 2.9; hit.attack = 0; return hit.animation, hit.attack, other.attack",
        "2 | 0.0 | 7.5")] // each listener has its own copy of the hit
    [InlineData("""
        hit.sputtering = 0
        local zero = hit.sputtering
        hit.sputtering = ''
        local text = hit.sputtering
        hit.sputtering = nil
        return zero, text, hit.sputtering
        """, "true | true | false")]
    [InlineData("return hit.label, hit.emitter.Index, hit.translation, pcall(function() hit.label = 1 end)",
        "nil | 3.0 | (1.00, 2.00, 3.00) | false")]
    public void Every_listener_gets_its_own_copy_of_a_hit(string lines, string results) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        new Gameplay().OnInitialize();
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // The listeners store what they are told in the globals hit and other, so a case can
        // change one and see whether the other follows.
        test.Eval("""
            local event = Norq.Gameplay.UnitGroup.onAttackEffect
            event:AddListener(function(told) hit = told end)
            event:AddListener(function(told) other = told end)
            return ''
            """);
        Framework.Get<UnitGroupSystem>().onAttackEffect!.Invoke(new HitEvent
        {
            emitter = new(3, 1), translation = new Vector3(1, 2, 3), animation = UnitData.Animation.ATTACK, attack = 7.5f,
        });
        // Only the start is compared because a failing pcall also returns its error message after
        // false. Using r.n counts nil results too, and tostring makes them fit for table.concat.
        Assert.StartsWith(results, test.Eval($$"""
            local r = table.pack((function() {{lines}} end)())
            for i = 1, r.n do r[i] = tostring(r[i]) end
            return table.concat(r, ' | ')
            """));
    });

    [Fact]
    public void Buffs_that_cannot_be_created_return_no_handle() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        new Gameplay().OnInitialize();
        // select('#', ...) counts return values, so 0 means that Remove and RemoveAll return
        // nothing at all, not a nil.
        string? values = ScriptLines.Values("local N, B, Civilians = Norq, Norq.BuffEffectSystem, Norq.Gameplay.Civilians", """
            local e = Engine.SceneObject('x'):AddComponent(N.PveBattleUnitGroup):GetHandle()
            local ok, h = B.TryCreate('', e)
            local none, empty = B.TryCreate(nil, e)
            return ok, h, none, empty, select('#', B.Remove(h)), select('#', B.RemoveAll(e)), E(Civilians.Create, Civilians, nil, nil)
            """);
        Assert.Equal(
            "false | Handle (0, 0) | false | Handle (0, 0) | 0 | 0 | failed to match arguments of method CivilianUnitSystem::Create",
            values);
    });
}
