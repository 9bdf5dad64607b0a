/*
 * Checks how conditions and actions of a stored graph reach Lua functions that a script registers
 * on the director. Run loads the same scene for most tests, publishes its director as a Lua global
 * and defines helpers that collect notes; each test then registers handlers, fires conditions by
 * name and compares the notes and the log. Handlers must be registered before the event that needs
 * them is fired, and actions that keep running advance in TestEngine.Frame. The last test needs no
 * scene and checks the static label callback from Lua.
 */
using Norq.Arcade;
using Norq.Lua;
using Norq.Tests.Bindings;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Arcade;

/// <summary>Conditions and actions of a graph that are written in Lua.</summary>
public class LuaGraphTests
{
    /// <summary>
    /// An action needs both a rule in "lua" and a registered handler. "ruleless" deliberately has
    /// no rule, "walk" has two, and "judge" and "free" each start two events, so one call shows how
    /// neighbours affect each other. The last parameter of the first condition has no value and
    /// reaches Lua as nil.
    /// </summary>
    const string SCENE = """
        { "Norq.Arcade.Director": {}, "Norq.Arcade.ArcadeData": {
            "lua": { "rules": [
              { "name": "walk", "overridables": [false, true] }, { "name": "walk" },
              { "name": "rest" }, { "name": "five" }, { "name": "late" }] },
            "events": [
              { "condition": { "$type": "Norq.Arcade.LuaConditionData", "name": "judge", "parameters": [
                  { "$type": "Norq.ArcadeParamInt", "value": 7 }, { "$type": "Norq.ArcadeParamBool", "value": true },
                  { "$type": "Norq.ArcadeParamFloat", "value": 0.5 }, { "$type": "Norq.ArcadeParamString", "value": "text" },
                  { "$type": "Norq.ArcadeParamVector3", "value": [1, 2, 3] }, { "$type": "Norq.ArcadeParamTransform" } ] },
                "action": { "$type": "Norq.Arcade.LuaActionData", "name": "walk", "parameters": [
                  { "$type": "Norq.ArcadeParamInt", "value": 3 }, { "$type": "Norq.ArcadeParamBool", "$id": "open" }, null,
                  { "$type": "Norq.ArcadeParamSceneObject", "value": "#Spot" },
                  { "$type": "Norq.ArcadeParamAddEnergyMissionConfig", "value": { "energy": 2 } } ] } },
              { "name": "textless",
                "condition": { "$type": "Norq.Arcade.LuaConditionData", "name": "judge",
                  "parameters": [{ "$type": "Norq.ArcadeParamString", "value": null }] },
                "action": { "$type": "Norq.Arcade.LuaActionData", "name": "rest" } },
              { "condition": { "$type": "Norq.Arcade.LuaConditionData", "name": "free" },
                "action": { "$type": "Norq.Arcade.LuaActionData", "name": "rest" } },
              { "condition": { "$type": "Norq.Arcade.LuaConditionData", "name": "ruleless" },
                "action": { "$type": "Norq.Arcade.LuaActionData", "name": "ruleless" } },
              { "condition": { "$type": "Norq.Arcade.LuaConditionData", "name": "free" },
                "action": { "$type": "Norq.Arcade.LuaActionData", "name": "late" } },
              { "condition": { "$type": "Norq.Arcade.LuaConditionData", "name": "five" },
                "action": { "$type": "Norq.Arcade.LuaActionData", "name": "five" } } ] },
          "children": [{ "name": "Spot" }] }
        """;

    static void Run(System.Action<TestContext> body) => TestEngine.Run(() =>
    {
        using TestContext test = new();
        // The types must be bound before the director is pushed, because the scripts call its
        // methods.
        ScriptApi.Bind(test.Context);
        // SetGlobal below takes this value from the top of the stack.
        Stack.PushUserdata(test.L, StoredGraph.Load(SCENE).GetComponent<Director>());
        test.SetGlobal("director");
        // table.pack keeps the number of arguments in n, so nil values hold their place and are
        // written as "nil". takeNotes also empties the list, so each comparison covers only what
        // happened since the last one.
        test.Eval("""
            notes = {}
            function note(...) local r = table.pack(...) for i = 1, r.n do r[i] = tostring(r[i]) end notes[#notes + 1] = table.concat(r, ' ') end
            function takeNotes() local r = table.concat(notes, '; ') notes = {} return r end
            return ''
            """);
        body(test);
    });

    [Fact]
    public void Scripted_conditions_receive_the_authored_parameters() => Run(test =>
    {
        // The handler looks up the global answer when it is called, so each step below can replace
        // the answer without registering again.
        test.Eval("""
            director:RegisterConditionHandler('judge', function(...) note(...) return answer() end)
            director:RegisterActionHandler('walk', function() return { OnEnter = function() note('starts') end } end)
            return ''
            """);
        using LogLines log = new();
        // In Lua 0 counts as true, so the condition is met and walk starts.
        Assert.Equal("7 true 0.5 text (1.00, 2.00, 3.00) nil; starts",
            test.Eval("function answer() return 0 end director:Fire('judge') return takeNotes()"));
        // The string parameter of this event is null. It is reported under the name of the event
        // and its handler is not called, but the first event still runs.
        Assert.Contains("Event: textless", Assert.Single(log));
        // A handler that returns nothing means that the condition is not met.
        Assert.Equal("7 true 0.5 text (1.00, 2.00, 3.00) nil",
            test.Eval("function answer() end director:Fire('judge') return takeNotes()"));
        // Names are compared with case, so no handler is called.
        Assert.Equal("", test.Eval("director:Fire('Judge') return takeNotes()"));
        log.Clear();
        Assert.Equal("7 true 0.5 text (1.00, 2.00, 3.00) nil",
            test.Eval("function answer() error('oh') end director:Fire('judge') return takeNotes()"));
        // An error in the handler counts as not met and is logged. The first event is checked
        // first, so its error comes before the one of "textless".
        Assert.StartsWith("[Graph] [string \"test\"]:1: oh\n", log[0]);
        // A second handler for the same condition is refused. "walk" is free here because
        // conditions and actions keep separate names. Fire raises an error in Lua if the name is
        // nil.
        Assert.Equal("false true false", test.Eval("""
            local function try(name) return tostring((pcall(director.RegisterConditionHandler, director, name, print))) end
            return try('judge') .. ' ' .. try('walk') .. ' ' .. tostring((pcall(director.Fire, director, nil)))
            """));
    });

    [Fact]
    public void Scripted_actions_can_last_several_frames() => Run(test =>
    {
        // No handler is registered for judge, so firing its name is enough. The parameter with
        // "$id" arrives as an object whose Value can be written, the others as plain values. The
        // second Fire finds the action still running and does nothing.
        test.Eval("""
            director:RegisterActionHandler('walk', function()
                note('made')
                return {
                    OnEnter = function(self, count, open, none, spot, mission)
                        self.left, open.Value, mission.energy = count, not open.Value, mission.energy + 1
                        note('enter', open.Value, none, spot.name, open.ValueBoxed ~= nil, mission.energy)
                        return true
                    end,
                    OnExecute = function(self) self.left = self.left - 1 note(self.left) return self.left > 1 end,
                    OnExit = function(self) note('exit') end }
            end)
            director:Fire('judge')
            director:Fire('judge')
            return ''
            """);
        TestEngine.Frame();
        // The count of 3 drops to 2 in the first step, and 2 > 1 keeps the action running. The
        // authored energy of 2 was raised to 3.
        Assert.Equal("made; enter true nil Spot true 3.0; 2", test.Eval("return takeNotes()"));
        TestEngine.Frame();
        TestEngine.Frame();
        // There is no second "made": the table from the first run is used again, so OnEnter has to
        // reset self.left. open keeps its change and flips back to false, while the energy starts
        // from 2 again.
        Assert.Equal("1; exit; enter false nil Spot true 3.0",
            test.Eval("local first = takeNotes() director:Fire('judge') return first .. '; ' .. takeNotes()"));
        test.Eval("Engine.Object.Destroy(director.sceneObject) return ''");
        TestEngine.Frame();
        // Destruction is deferred, so the action gets one more step before it leaves.
        Assert.Equal("2; exit", test.Eval("return takeNotes()"));
    });

    [Fact]
    public void Missing_functions_are_fine_and_missing_rules_are_reported() => Run(test =>
    {
        using LogLines log = new();
        test.Eval("""
            for _, name in ipairs { 'rest', 'ruleless' } do
                director:RegisterActionHandler(name, function()
                    return { OnEnter = function() note(name) return true end, OnExit = function() note('exit') end }
                end)
            end
            director:RegisterActionHandler('five', function() return 5 end)
            director:Fire('free')
            director:Fire('ruleless')
            return ''
            """);
        TestEngine.Frame();
        // Without OnExecute, an action that returned true from OnEnter ends in the next step.
        // ruleless has a handler but leaves no note.
        Assert.Equal("rest; exit", test.Eval("return takeNotes()"));
        // The first message lists the registered action names, which helps to find a misspelled
        // one.
        Assert.Equal(["[Graph] No script implements the action late (nearest: five, rest, ruleless).",
            "[Graph] The action ruleless can't run: \"lua\" has no rule with that name."], log);
        log.Clear();
        // The handler's result is examined only when the action starts, so registering this one
        // logged nothing.
        test.Eval("director:Fire('five') return ''");
        Assert.Contains("table expected, got number", Assert.Single(log));

        // This action has a number instead of the function OnExecute. That logs one error, and the action's OnEnter is still called.
        log.Clear();
        test.Eval("""
            director:RegisterActionHandler('late', function()
                return { OnEnter = function() note('late') end, OnExecute = 5 }
            end)
            return ''
            """);
        // late failed before for lack of a handler, yet it starts now, so that failure is not
        // remembered.
        Assert.Equal("rest; late", test.Eval("director:Fire('free') return takeNotes()"));
        Assert.Contains("function expected, got number", Assert.Single(log));
        // No frame has passed, so rest still runs and is not entered again. late ended on entry
        // and can start once more, without logging its error a second time.
        Assert.Equal("late", test.Eval("director:Fire('free') return takeNotes()"));

        test.Eval("director:Fire('free') return ''");
        // rest is still running when Lua is closed. The using in Run disposes the context once
        // more, so a second call must do no harm.
        test.Dispose(); // running actions fail without a message
        TestEngine.Frame();
        Assert.Single(log);
    });

    [Fact]
    public void Scripts_can_replace_the_callback_for_labels() => TestEngine.Run(() =>
    {
        // A function becomes a delegate, which Lua sees as userdata; assigning the same function
        // twice must give the same object. nil clears the callback, while a number or a table is
        // refused. OnFire is static, so the script puts the old value back.
        string? values = ScriptLines.Values("local N, F = Norq, Norq.Arcade.FireEventAction", """
            local f, old = function() end, F.OnFire
            F.OnFire = f
            local d = F.OnFire
            F.OnFire = f
            local same = rawequal(d, F.OnFire)
            F.OnFire = nil
            local none = F.OnFire
            F.OnFire = old
            return type(d), same, N.ArcadeBattleEventType.BUFF_ADD_SPEED, none,
                (pcall(function() F.OnFire = 5 end)), (pcall(function() F.OnFire = {} end))
            """);
        Assert.Equal("userdata | true | 4 | nil | false | false", values);
    });
}
