using System;
using System.Collections.Generic;
using System.Text;
using Engine;
using Norq.Lua;

namespace Norq.Arcade;

[Stored]
public sealed partial class LuaActionData : ActionData
{
    public string name = "";
    public ArcadeParam?[] parameters = [];

    public override string GetName() => name;
    public override string GetDescription(bool showTemplate) => name;

    public override string GetParams()
    {
        var text = new StringBuilder();
        foreach (ArcadeParam? parameter in parameters) text.Append(text.Length > 0 ? "\n" : "").Append($"{parameter?.Name}: {parameter}");
        return text.ToString();
    }
}

/// <summary>
/// An action that a script implements as a table. Its functions OnEnter, OnExecute and OnExit are optional. The action continues while
/// OnEnter and OnExecute return true. Tables are reused, so OnEnter must reset their state.
/// </summary>
public sealed class LuaAction : Action<LuaActionData>, IDisposable
{
    readonly Stack<LuaAction> _home;
    readonly LuaTable _table;
    readonly LuaFunction? _onEnter, _onExecute, _onExit;

    /// <summary>
    /// Reads the table's optional functions OnEnter, OnExecute and OnExit. If a value isn't a function, logs an error and skips the rest.
    /// </summary>
    /// <param name="home">The stack to which the action returns after each run.</param>
    internal LuaAction(Director director, LuaTable table, Stack<LuaAction> home)
    {
        _home = home;
        _table = table;
        try
        {
            _onEnter = table.FindFunction("OnEnter");
            _onExecute = table.FindFunction("OnExecute");
            _onExit = table.FindFunction("OnExit");
        }
        catch (Exception error)
        {
            Lua.Behaviour.LogError(director, error);
        }
    }

    public override Status OnEnter(Director director)
    {
        if (_onEnter is null) return Status.SUCCESS;
        if (director.TryGetLuaDataRule(Data.name, out ArcadeLuaDataRules.DataRule rule)) return Call(_onEnter, Data.parameters, rule);
        Log.Warning(director.name, $"The action {Data.name} can't run: \"lua\" has no rule with that name.");
        return Status.FAILURE;
    }

    public override Status OnExecute(Director director) => _onExecute is null ? Status.SUCCESS : Call(_onExecute, [], default);

    public override void OnExit(Director director)
    {
        if (_onExit is not null) Call(_onExit, [], default);
    }

    internal void Release() => _home.Push(this);

    public void Dispose()
    {
        _table.Dispose();
        _onEnter?.Dispose();
        _onExecute?.Dispose();
        _onExit?.Dispose();
    }

    Status Call(LuaFunction function, ReadOnlySpan<ArcadeParam?> parameters, in ArcadeLuaDataRules.DataRule rule)
    {
        nint L = _table.Ctx.L;
        if (L == 0 || _table.Reference == 0) return Status.FAILURE;
        int height = Stack.Count(L);
        try
        {
            Stack.Reserve(L, parameters.Length + 1);
            _table.Push(L);
            for (int i = 0; i < parameters.Length; i++)
            {
                if (parameters[i] is not { } parameter) Stack.PushNil(L);
                else if (rule.IsOverridable(i)) Stack.PushUserdata(L, parameter);
                else parameter.Push(L);
            }
            function.Call(L, parameters.Length + 1, 1);
            return Stack.CheckBoolean(L, -1) ? Status.RUNNING : Status.SUCCESS;
        }
        finally
        {
            FFI.lua_settop(L, height);
        }
    }
}
