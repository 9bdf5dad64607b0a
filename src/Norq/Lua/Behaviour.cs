using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Lua;

/// <summary>
/// Calls the functions Update and LateUpdate of a Lua table in each frame. Each function is looked up only once per <see cref="Attach"/>,
/// so replacing it later has no effect.
/// </summary>
public class Behaviour : Engine.Behaviour
{
    readonly Dictionary<string, LuaFunction?> _functions = [];
    readonly Dictionary<string, int> _errors = [];
    LuaTable? _table;

    public void Attach(LuaTable table)
    {
        Detach();
        _table = table;
    }

    public void Detach()
    {
        _table?.Dispose();
        _table = null;
        foreach (LuaFunction? function in _functions.Values) function?.Dispose();
        _functions.Clear();
        _errors.Clear();
    }

    protected override void OnUpdate() => Invoke("Update");
    protected override void OnLateUpdate() => Invoke("LateUpdate");

    protected override void ForgetOthers()
    {
        base.ForgetOthers();
        Detach();
    }

    /// <summary>
    /// Calls the function of this name in the attached Lua table, with the table as argument. Does nothing if there is no such function.
    /// </summary>
    public void Invoke(string name)
    {
        try
        {
            if (TryPush(name, out nint L, out LuaFunction? function)) function!.Call(L, 1, 0);
        }
        catch (Exception error)
        {
            LogCounted(error);
        }
    }

    /// <summary>Like <see cref="Invoke(string)"/>, but passes a second argument after the table.</summary>
    public void Invoke<T>(string name, T argument)
    {
        try
        {
            if (!TryPush(name, out nint L, out LuaFunction? function)) return;
            Stack.PushUserdata(L, argument);
            function!.Call(L, 2, 0);
        }
        catch (Exception error)
        {
            LogCounted(error);
        }
    }

    void LogCounted(Exception error)
    {
        string text = error.Message.Split('\n')[0]; // only the first line: the traceback after it may differ each time
        if (_errors.Count == 100) _errors.Clear(); // limits the memory for errors whose texts contain changing numbers
        int count = _errors[text] = _errors.GetValueOrDefault(text) + 1;
        if (count == 1) LogError(this, error);
        else if (count is 10 or 100 or 1000 or 10_000) Log.Error(this == null ? "" : name, $"{text} ({count} times)");
    }

    /// <summary>
    /// Finds a function in the attached Lua table, and pushes the table as the function's first argument. Returns false, and pushes
    /// nothing, if there is no such function.
    /// </summary>
    bool TryPush(string name, out nint L, out LuaFunction? function)
    {
        function = null;
        L = _table == null || _table.Reference == 0 ? 0 : _table.Ctx.L;
        if (L == 0) return false;
        if (!_functions.TryGetValue(name, out function)) _functions.Add(name, function = _table!.FindFunction(name));
        if (function == null) return false;
        _table!.Push(L);
        return true;
    }

    public static string FormatException(Exception error) =>
        $"{error.Message}\nLua (at {(error as LuaException)?.Position ?? "<no source>"})\n{error.StackTrace}";

    /// <summary>
    /// Logs a script's error with the object's name. The name is empty if the component is already destroyed.
    /// </summary>
    internal static void LogError(Component component, Exception error) =>
        Log.Error(component == null ? "" : component.name, FormatException(error));
}
