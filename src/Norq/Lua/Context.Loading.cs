using System;
using System.Text;
using Engine;
using static Norq.Lua.FFI;

namespace Norq.Lua;

// Loads scripts, as text or precompiled, and packed tables. Their files are read through the context's file loader.
public sealed unsafe partial class Context
{
    public LuaFunction Load(string text, string chunkName)
    {
        // A new array instead of the thread's scratch array, because compiling can run finalizers, which may use the scratch array, too.
        byte[] bytes = Encoding.UTF8.GetBytes(text);
        return Load(bytes, bytes.Length, chunkName);
    }

    public LuaFunction Load(byte[] bytes, int length, string chunkName)
    {
        ObjectDisposedException.ThrowIf(_l == 0, this);
        LoadBuffer(_l, new(bytes, 0, length), chunkName);
        LuaFunction chunk = LuaFunction.Check(_l, -1);
        lua_pop(_l, 1);
        return chunk;
    }

    /// <summary>
    /// Compiles a script without keeping the result, for tools. An error's message normally begins with the chunk's name and the line.
    /// </summary>
    public static void CheckSyntax(ReadOnlySpan<byte> bytes, string chunkName)
    {
        nint L = luaL_newstate();
        try
        {
            LoadBuffer(L, bytes, chunkName);
        }
        finally
        {
            lua_close(L);
        }
    }

    public LuaFunction LoadFromFile(string file)
    {
        string path = ModulePath(file, ".lua", ".blt");
        byte[] bytes = _loader(path, out string chunkName) ?? throw new LuaException("Failed to load file " + path);
        return Load(bytes, bytes.Length, chunkName);
    }

    void InitLoader()
    {
        using LuaFunction init = Load("""
            local search
            loadblt, search, os.exit = ...
            dofile, loadfile, package.loadlib = nil
            package.searchers = {search}
            """, "loader");
        Userdata.PushNativeFunctionPtr(_l, LoadBLT);
        Userdata.PushNativeFunctionPtr(_l, SearchFile);
        Userdata.PushNativeFunctionPtr(_l, Exit);
        init.Call(_l, 3, 0);
    }

    /// <summary>Replaces os.exit. Ends the program after the current frame, as if the player had closed the window.</summary>
    static int Exit(nint L)
    {
        Environment.ExitCode = lua_type(L, 1) switch
        {
            Types.NUMBER => Stack.CheckInt32(L, 1),
            Types.BOOLEAN when !Stack.CheckBoolean(L, 1) => 1,
            _ => 0,
        };
        Window.Leave();
        return 0;
    }

    /// <summary>Finds and compiles a module for Lua's require. Replaces all standard searchers.</summary>
    int SearchFile(nint L)
    {
        string path = ModulePath(Stack.CheckStr(L, 1) ?? "", ".lua");
        byte[] bytes = _loader(path, out string chunkName) ?? throw new LuaException("Failed to load file " + path);
        LoadBuffer(L, bytes, chunkName);
        return 1;
    }

    int LoadBLT(nint L)
    {
        string path = ModulePath(Stack.CheckStr(L, 1) ?? "", ".blt");
        byte[]? bytes = _loader(path, out string chunkName);
        if (BinaryLuaTable.Load(L, bytes, chunkName) != 0) throw new LuaException("Failed to load binary lua table " + path);
        return 1;
    }

    /// <summary>Converts a module's name, with or without one of the extensions, to a path: "ui.main.lua" to "ui/main".</summary>
    static string ModulePath(string name, params ReadOnlySpan<string> extensions)
    {
        foreach (string extension in extensions)
            if (name.EndsWith(extension, StringComparison.Ordinal))
            {
                name = name[..^extension.Length];
                break;
            }
        return name.Replace('.', '/');
    }

    /// <summary>Compiles a script, unless it is precompiled, and pushes the resulting function.</summary>
    static void LoadBuffer(nint L, ReadOnlySpan<byte> bytes, string chunkName)
    {
        byte[] name = Encoding.UTF8.GetBytes(chunkName + '\0');
        fixed (byte* start = bytes, nameStart = name)
            if (luaL_loadbufferx(L, start, (nuint)bytes.Length, nameStart, null) != 0) throw Stack.PopError(L);
    }
}
