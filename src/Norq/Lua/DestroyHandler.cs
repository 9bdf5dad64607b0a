using System;

namespace Norq.Lua;

/// <summary>
/// Calls a Lua function when the scene object is destroyed, with the object as argument. Doesn't dispose the
/// <see cref="LuaFunctionContainer"/>, which belongs to the script.
/// </summary>
public class DestroyHandler : Engine.Behaviour
{
    LuaFunctionContainer? _context;

    public void Attach(LuaFunctionContainer? context)
    {
        _context = context;
        CreateNow(); // otherwise OnDestroy wouldn't be called if the object was never active
    }

    public void Detach() => _context = null;

    protected override void OnDestroy()
    {
        if (_context?.Variable is not { Reference: not 0 } function || function.Ctx.L == 0) return;
        try
        {
            Stack.PushUserdata(function.Ctx.L, sceneObject);
            function.Call(function.Ctx.L, 1, 0);
        }
        catch (Exception error)
        {
            Behaviour.LogError(this, error);
        }
    }

    protected override void ForgetOthers()
    {
        base.ForgetOthers();
        Detach();
    }
}
