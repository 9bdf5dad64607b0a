using System;
using System.Collections.Generic;
using Engine;
using Norq.Lua;

namespace Norq.Arcade;

/// <summary>The events, conditions and actions of a graph that are implemented in scripts.</summary>
sealed class LuaModule(Director director) : IDisposable
{
    readonly Dictionary<string, LuaFunction> _conditionHandlers = [], _actionHandlers = [];
    /// <summary>Idle actions that can be used again, by name.</summary>
    readonly Dictionary<string, Stack<LuaAction>> _free = [];
    /// <summary>All actions that were created. They are disposed with the director.</summary>
    readonly List<LuaAction> _actions = [];

    public void Fire(string name) => director.Fire<LuaConditionData, Call>(new Call(name, _conditionHandlers.GetValueOrDefault(name)));

    public void RegisterConditionHandler(string name, LuaFunction handler) => _conditionHandlers.Add(name, handler);
    public void RegisterActionHandler(string name, LuaFunction handler) => _actionHandlers.Add(name, handler);

    /// <summary>Returns an idle or new action; null if there is no handler for this name, or if the handler fails.</summary>
    public LuaAction? AllocAction(string name)
    {
        if (!_free.TryGetValue(name, out Stack<LuaAction>? free)) _free.Add(name, free = []);
        return free.TryPop(out LuaAction? action) ? action : CreateAction(name, free);
    }

    public void Dispose()
    {
        foreach (LuaFunction handler in _conditionHandlers.Values) handler.Dispose();
        foreach (LuaFunction handler in _actionHandlers.Values) handler.Dispose();
        foreach (LuaAction action in _actions) action.Dispose();
    }

    LuaAction? CreateAction(string name, Stack<LuaAction> home)
    {
        if (!_actionHandlers.TryGetValue(name, out LuaFunction? handler))
        {
            Log.Warning(director.name, $"No script implements the action {name}{Spelling.Nearest(name, _actionHandlers.Keys)}.");
            return null;
        }
        if (handler.Ctx.L is not (not 0 and var L)) return null;
        int height = Stack.Count(L);
        try
        {
            handler.Call(L, 0, 1);
            var action = new LuaAction(director, LuaTable.Check(L, -1), home);
            _actions.Add(action);
            return action;
        }
        catch (Exception error)
        {
            Lua.Behaviour.LogError(director, error);
            return null;
        }
        finally
        {
            FFI.lua_settop(L, height);
        }
    }

    /// <summary>An event that a script has fired, identified by its name.</summary>
    /// <param name="Handler">The script function that can reject the event; null if there is none.</param>
    readonly record struct Call(string Name, LuaFunction? Handler) : ISignal<LuaConditionData>
    {
        public bool Meets(LuaConditionData condition)
        {
            if (condition.name != Name) return false;
            if (Handler is null) return true;
            if (Handler.Ctx.L is not (not 0 and var L)) return false;
            int height = Stack.Count(L);
            try
            {
                Stack.Reserve(L, condition.parameters.Length);
                foreach (ArcadeParam parameter in condition.parameters) parameter.Push(L);
                Handler.Call(L, condition.parameters.Length, 1);
                return Stack.CheckBoolean(L, -1);
            }
            finally
            {
                FFI.lua_settop(L, height);
            }
        }
    }
}
