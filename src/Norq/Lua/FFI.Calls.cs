using System;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Norq.Lua;

// How Lua calls managed functions, and how their errors get back to it.
public static unsafe partial class FFI
{
    /// <summary>Pushes a Lua function that calls the managed one. All of them share one native entry, whose upvalue is the function's address.</summary>
    public static void luaNQ_pushfunc(nint L, delegate*<nint, int> function)
    {
        lua_pushlightuserdata(L, function);
        lua_pushcclosure(L, &Dispatch, 1);
    }

    /// <summary>Raises the value on top in the Lua caller of the running native function, which must return this result at once.</summary>
    public static int luaNQ_error(nint L)
    {
        lua_rotate(L, 1, 1);
        lua_settop(L, 1);
        return RaiseWhenReturned(L, null);
    }

    /// <summary>In place of a bad argument's number: the system failed, and the script wants to know in which of its lines.</summary>
    const int NO_ARGUMENT = 0;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Dispatch(nint L)
    {
        try
        {
            return ((delegate*<nint, int>)lua_touserdata(L, UPVALUE_1))(L);
        }
        catch (LuaArgumentException e)
        {
            return Fail(L, e.Message, e.Argument);
        }
        catch (Exception e)
        {
            return Fail(L, e.ToString(), NO_ARGUMENT);
        }
    }

    static int Fail(nint L, string message, int argument)
    {
        lua_settop(L, 0);
        Stack.PushStr(L, message);
        return RaiseWhenReturned(L, argument);
    }

    /// <summary>
    /// Nothing raises here. The error value at index 1 goes into a to-be-closed slot; Lua closes the slot when the managed frame is gone,
    /// and the slot's __close, a piece of Lua code, raises the error.
    /// </summary>
    static int RaiseWhenReturned(nint L, int? argument)
    {
        lua_createtable(L, 2, 0);
        lua_insert(L, 1);
        lua_setslot(L, 1, 1);
        if (argument is { } number)
        {
            lua_pushinteger(L, number);
            lua_setslot(L, 1, 2);
        }
        lua_rawgeti(L, REGISTRY, Context.FromIntPtr(L).RaiserReference);
        lua_setmetatable(L, 1);
        lua_toclose(L, 1);
        return 0;
    }

    /// <summary>Lua code that runs errors and metamethods for managed code. Its argument is the context's mark.</summary>
    internal const string PRELUDE = """
        local context = ...
        _G["%CONTEXT%"] = context
        collectgarbage("generational", 20, 100)
        local error, format, find, debug, getinfo = error, string.format, string.find, debug, debug.getinfo

        -- The script's line behind a native function: fields are reached through metamethods.
        local function line()
            local level, caller = 3, nil
            repeat
                level = level + 1
                caller = getinfo(level, "Sl")
            until not caller or caller.currentline > 0 and not find(caller.source, "metamethod", 1, true)
            return caller and format("\n   at %s:%d", caller.short_src, caller.currentline) or ""
        end

        -- o: {error value, number of the bad argument}. Frame 2 is the native function that has just returned.
        local function raise(o)
            local message, argument = o[1], o[2]
            if not argument then error(message, 0) end
            if argument == 0 then error(message .. line(), 0) end
            local caller = getinfo(2, "n")
            if caller.namewhat == "method" then
                argument = argument - 1
                if argument == 0 then error(format("calling '%s' on bad self (%s)", caller.name, message), 3) end
            end
            error(format("bad argument #%d to '%s' (%s)", argument, caller.name or "?", message), 3)
        end

        -- An error out of a native function has two frames more on top: error and raise.
        local function handle(message)
            local raiser = getinfo(3, "f")
            return debug.traceback(message, raiser and raiser.func == raise and 5 or 3)
        end

        return {__close = raise}, handle, function(t, k) return t[k] end, tostring
        """;
}
