using System;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Norq.Lua;

// Calls from Lua to managed functions, and how their exceptions become Lua errors.
public static unsafe partial class FFI
{
    /// <summary>
    /// Pushes a Lua function that calls the managed one. All these Lua functions share one native entry point. It finds the managed
    /// function's address in an upvalue.
    /// </summary>
    public static void luaNQ_pushfunc(nint L, delegate*<nint, int> function)
    {
        lua_pushlightuserdata(L, function);
        lua_pushcclosure(L, &Dispatch, 1);
    }

    /// <summary>
    /// Raises the top value as an error in the script that called the running managed function. The managed function must then immediately
    /// return the result of this method.
    /// </summary>
    public static int luaNQ_error(nint L)
    {
        lua_rotate(L, 1, 1);
        lua_settop(L, 1);
        return RaiseWhenReturned(L, null);
    }

    /// <summary>Passed instead of the number of the bad argument if an error has another cause.</summary>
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
            return Fail(L, e.ToString().Replace(Environment.NewLine, "\n"), NO_ARGUMENT);
        }
    }

    static int Fail(nint L, string message, int argument)
    {
        lua_settop(L, 0);
        Stack.PushStr(L, message);
        return RaiseWhenReturned(L, argument);
    }

    /// <summary>
    /// Raises the value at index 1 as an error after the managed function has returned, because an error must not jump over managed frames.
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
        lua_toclose(L, 1); // when the managed function has returned, Lua calls __close, which raises the error
        return 0;
    }

    /// <summary>
    /// Lua code that raises errors, handles them and runs metamethods for managed code. Its argument is the Lua state as a light userdata.
    /// </summary>
    internal const string PRELUDE = """
        local context = ...
        _G["%CONTEXT%"] = context
        collectgarbage("generational", 20, 100)
        local error, format, find, gsub, tostring = error, string.format, string.find, string.gsub, tostring
        local debug, pcall, getinfo, getlocal, traceback = debug, pcall, debug.getinfo, debug.getlocal, debug.traceback

        -- Finds the nearest script line, from the given stack level on. Skips the metamethods through which fields are accessed,
        -- and native functions if skipsNative is set.
        local function line(level, skipsNative)
            local caller
            repeat
                level = level + 1
                caller = getinfo(level, "Sl")
            until not caller or not find(caller.source, "metamethod", 1, true) and (caller.currentline > 0 or not skipsNative)
            return caller and caller.currentline > 0 and format("%s:%d", caller.short_src, caller.currentline)
        end

        local function isTraced(message) return find(message, "\nstack traceback:\n", 1, true) end

        -- Returns the native function's name as scripts see it, and whether its first argument is the object itself.
        -- Constructors and property setters are called by metamethods, whose arguments contain the name.
        local function name()
            local called, caller = getinfo(3, "n"), getinfo(4, "S")
            local through = caller and caller.source or ""
            if through == "metamethod-call" then return tostring(select(2, getlocal(4, 1))) end
            if find(through, "metamethod-newindex", 1, true) then return select(2, getlocal(4, 2)), through == "metamethod-newindex" end
            return called.name or "?", called.namewhat == "method"
        end

        -- o = {error value, number of the bad argument}. At stack level 2 is the native function that has just returned.
        local function raise(o)
            local message, argument = o[1], o[2]
            if not argument then error(message, 0) end
            if argument == 0 then
                local at = not isTraced(message) and line(3, true)
                error(at and message .. "\n   at " .. at or message, 0)
            end
            local called, isMethod = name()
            if isMethod then argument = argument - 1 end
            local text = argument == 0
                and format("calling '%s' on bad self (%s)", called, message)
                or format("bad argument #%d to '%s' (%s)", argument, called, message)
            local at = line(3)
            error(at and at .. ": " .. text or text, 0)
        end

        -- Makes error messages for C# begin with the script's line and end with a single traceback, however many native functions
        -- the error has passed. Errors from native functions have two more stack levels on top: error and raise.
        -- Scripts may have replaced debug.traceback. If their function fails, uses the original one.
        local function handle(message)
            local raiser = getinfo(3, "f")
            local isNative = raiser and raiser.func == raise
            if type(message) == "string" then
                message = gsub(message, "^Norq%.Lua%.LuaException: ", "")
                if isTraced(message) then return message end
                local text, cut = gsub(message, '^%[string "[%w-]*metamethod[%w-]*"%]:%d+: ', "")
                local at = (cut > 0 or isNative and not find(message, "^[^\n]-:%d+: ")) and line(isNative and 5 or 2, true)
                if at then message = at .. ": " .. text end
            end
            local level = isNative and 5 or 3
            local succeeded, traced = pcall(debug.traceback, message, level + 1)
            return succeeded and traced or traceback(message, level)
        end

        return {__close = raise}, handle, function(t, k) return t[k] end, tostring
        """;
}
