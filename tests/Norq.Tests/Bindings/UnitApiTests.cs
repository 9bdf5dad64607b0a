/*
 * Evaluates Lua snippets against the bound unit types and compares the text they return with an
 * expected string. The theory gives each script two plain UnitData objects and a list of names as
 * globals, and covers conversions, errors and nil. The fact builds a real world with a group
 * leader and a soldier, lets scripts command them, and reads the changed components back from C#.
 * Both run inside TestEngine.Run and bind ScriptApi to the context before they set a global or
 * evaluate a script.
 */
using Engine;
using Engine.Entities;
using Norq.Lua;
using Norq.Tests.Lua;
using Norq.Tests.Units;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use unit data.</summary>
public class UnitApiTests
{
    /// <summary>
    /// The helper count walks a list through GetEnumerator and MoveNext, so it tests enumeration
    /// separately from the Count property. The blank last line leaves a line break at the end, so a
    /// script joined directly behind it starts on its own line.
    /// </summary>
    const string HELPERS = ScriptLines.HELPERS + """
        local N, V3 = Norq, Engine.Vector3
        local function count(list) local n, e = 0, list:GetEnumerator(); while e:MoveNext() do n = n + 1 end; return n end

        """;

    /// <summary>
    /// Numbers are cut to the type of the member: layer = 3.7 reads back as 3. An error is compared
    /// with false, because E gives something else only when the call fails. Reading hitback twice
    /// gives two values that aren't equal in Lua, hence the expected false for h == a.hitback.
    /// Unknown animation names and nil give a time of 0.0 instead of an error.
    /// </summary>
    [Theory]
    [InlineData("""
        return N.UnitData.Animation.WALK, N.UnitData_AnimationMode.JUMP_HOLD, E(N.Unit.Play, 1),
            E(function() N.UnitData.LoopAnimations = nil end):match(': undefined field LoopAnimations')
        """,
        "38 | 4 | failed to match arguments of method Unit::Play | : undefined field LoopAnimations")]
    [InlineData("""
        return N.UnitData.Animation == N.UnitData_Animation, N.UnitData.AnimationNames.Count,
            count(N.UnitData.AnimationNames), count(N.UnitData.LoopAnimations)
        """, "true | 39 | 39 | 14")]
    [InlineData("""
        a.scale = 1.5
        a.radiusScale = 2
        return a.Radius, b.Radius, E(function() a.Radius = 1 end) ~= false
        """, "6.0 | 0.0 | true")]
    [InlineData("""
        a.layer = 3.7
        a.performBeHurtTimes = Engine.Vector2Int(4, 5)
        return a.layer, a.performBeHurtTimes.y, E(function() a.performAtkRadius = V3(1, 2, 3) end) ~= false
        """, "3 | 5 | true")]
    [InlineData("""
        local h = a.hitback
        b.hitback = h
        b.animator = a.animator
        return h == a.hitback, E(function() b.hitback = a.animator end)
        """, "false | Norq.Lua.LuaException: UnitHitbackData expected, got undefined userdata.")]
    [InlineData("""
        return a.animation:GetAnimationTime('Attack'), a.animation:GetAnimationTime('Sing'),
            a.animation:GetAnimationTime(nil), a.animation.bounds.w, b.animation, b.effect
        """, "1.5 | 0.0 | 0.0 | 2.0 | nil | nil")]
    [InlineData("""
        local c = names.names.Count
        local e = E(function() names.names = {} end)
        names.names = nil
        return c, e ~= false, names.names
        """, "2 | true | nil")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        void SetGlobal(string name, Object value)
        {
            // Leaves the value on the Lua stack, where the next call picks it up, so the two calls
            // must stay together and in this order.
            Stack.PushObject(test.L, value);
            test.SetGlobal(name);
        }
        // Two animations share the name 'Attack'. The expected time of 1.5 fits the first one's 45
        // (45 / 30), not the 9 of the second.
        SetGlobal("a", new UnitData { animation = Figures.Moving(("Attack", 45), ("Attack", 9)), hitback = new() { skill = 2 } });
        // Nothing is set here, so b shows what scripts read from empty members: nil for animation
        // and effect, and a Radius of 0.0.
        SetGlobal("b", new UnitData());
        SetGlobal("names", new AllUnitDataAssetName { names = ["Archer", "Drummer"] });
        Assert.Equal(results, test.Eval($"{HELPERS}{ScriptLines.ReturnTexts(script)}"));
    });

    [Fact]
    public void Scripts_command_units_and_receive_hits() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        // Added before the first frame, so that systems which look for this component find it from
        // the start.
        world.Add<FrameworkStarted>(Framework.DefaultEntity);
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        void SetGlobal(string name, Entity value)
        {
            // Entities go through CodeGenStack here, while the theory above pushes its engine
            // objects with Stack.PushObject.
            CodeGenStack.PushUserdata(test.L, value);
            test.SetGlobal(name);
        }
        var groups = world.System<UnitGroupSystem>();
        Entity leader = groups.Create(default, Quaternion.identity), soldier = SoldierUnit.Create(leader, null, Color.white, false);
        TestEngine.Frame(); // moves the soldier to its slot
        SetGlobal("leader", leader);
        SetGlobal("soldier", soldier);
        Stack.PushUserdata(test.L, groups.onAttackEffect);
        test.SetGlobal("hits");
        Stack.PushUserdata(test.L, groups);
        test.SetGlobal("groups");

        // The leader stands for a group and isn't a unit itself: IsAlive answers false for it, but
        // HasTarget raises an error, which the last value turns into true.
        Assert.Equal("true | false | false | true", test.Eval($$"""
            {{HELPERS}}
            return text(N.Unit.IsAlive(soldier), N.Unit.IsAlive(leader), N.Unit.HasTarget(soldier), E(N.Unit.HasTarget, leader) ~= false)
            """));
        // The variable told has no 'local', because a later Eval reads it after the listener has
        // run. Sprint comes after Play, since the check below expects the sprint to be noted on
        // the running animation.
        test.Eval("""
            told = 'nothing'
            hits:AddListener(function(hit)
                hit.attack = hit.attack + 3.5
                told = string.format('%d %s %.1f %s %s', hit.animation, hit.emitter == leader, hit.attack, hit.sputtering, hit.translation)
            end)
            local U = Norq.Unit
            U.SetPriority(soldier, 300)
            U.SetAltitude(soldier, 2)
            U.SetAltitudeEnalbled(soldier, false)
            U.SetPositionAndRotation(soldier, Engine.Vector3(1, 2, 3), Engine.Quaternion.identity)
            U.Play(soldier, Norq.UnitData.Animation.SKILL, 0)
            U.Sprint(soldier)
            return ''
            """);
        // The priority wraps to a byte: 300 - 256 = 44.
        Assert.Equal(44, world.Get<Unit.Priority>(soldier).value);
        // Disabling the altitude keeps its offset, so 2 is still stored.
        Assert.Equal((2f, false), (world.Get<Altitude>(soldier).offset, world.IsEnabled<Altitude>(soldier)));
        Assert.Equal(new Vector3(1, 2, 3), world.Get<LocalToWorld>(soldier).Position);
        Assert.Equal(Unit.State.ANIMATE, world.Get<Unit.StateMachine>(soldier).state);
        Assert.True(world.Get<Unit.StateMachine>(soldier).HasAnimateSprint);
        // The soldier becomes its own target, so the attack has something to hit. The hit is
        // reported during the following frames, not at once.
        world.Get<Unit.Attack>(soldier).tar = soldier;
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        // The attack of 3.5 is 0 plus the 3.5 that the listener adds, and the translation is the
        // position which the script set.
        Assert.Equal("18 true 3.5 false (1.00, 2.00, 3.00)", test.Eval("return told"));

        // Gives orders to a whole group, and adds a soldier, a siege unit and a shadow unit to it.
        string? created = test.Eval($$"""
            {{HELPERS}}
            local G, white = groups, Engine.Color(1, 1, 1, 1)
            G:SequenceFade(leader, 1, 0.5, 1)
            G:SequenceRandomize(leader, 0.1, 0.2)
            G:SequenceAnimation(leader, 2)
            local another = N.SoldierUnit.Create(leader, nil, white, true, 256)
            local engine = N.SiegeUnit.Create(leader, nil, V3(1, 0, 0), V3(9, 0, 0), white)
            local shadow = N.ShadowUnit.Create(leader, nil)
            return text(N.Unit.IsAlive(another), N.Unit.IsAlive(engine), N.Unit.IsAlive(shadow),
                E(N.SoldierUnit.Create, leader, nil, white), E(G.SequenceRandomize, G, leader, 1))
            """);
        Assert.Equal(
            "true | true | true | failed to match arguments of method SoldierUnit::Create | "
            + "failed to match arguments of method UnitGroupSystem::SequenceRandomize", created);
        // One command for each of the three Sequence calls. They are kept in a buffer on a
        // separate entity that the leader's Sequence points to.
        Assert.Equal(3, world.Buffer<UnitGroup.SequenceCommand>(world.Get<UnitGroup.Sequence>(leader).value).Length);
        Assert.Equal(15, world.Get<Unit.Priority>(world.Buffer<UnitGroup.Placement>(leader)[1].member).value);

        // Only the effect of Stop is checked, so it has to come after Play. The other calls just
        // have to run.
        test.Eval("Norq.Unit.Play(soldier, 295) Norq.Unit.Stop(soldier) Norq.Unit.PlayEffect(soldier, 2) return ''");
        Assert.Equal(Unit.State.IDLE, world.Get<Unit.StateMachine>(soldier).state);
    });
}
