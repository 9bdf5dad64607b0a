using System.Collections.Generic;
using System.Text;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

/// <summary>A script context that loads its files from a dictionary.</summary>
sealed class TestContext : System.IDisposable
{
    public readonly Dictionary<string, byte[]> Files = [];
    public readonly Context Context;
    public nint L => Context.L;

    public TestContext(params (string path, string text)[] files)
    {
        foreach ((string path, string text) in files) Files[path] = Encoding.UTF8.GetBytes(text);
        Context = new Context((string path, out string chunkName) =>
        {
            chunkName = path;
            return Files.GetValueOrDefault(path);
        });
    }

    /// <summary>Runs the code and returns its result as text.</summary>
    public string? Eval(string code)
    {
        using LuaFunction chunk = Context.Load(code, "test");
        chunk.Call(L, 0, 1);
        try
        {
            Assert.True(Stack.TryGetStr(L, -1, out string? text));
            return text;
        }
        finally
        {
            Stack.Pop(L, 1);
        }
    }

    public unsafe void SetGlobal(string name, delegate*<nint, int> function)
    {
        FFI.luaNQ_pushfunc(L, function);
        SetGlobal(name);
    }

    /// <summary>Pops the value on top of the stack and stores it in a global variable.</summary>
    public void SetGlobal(string name)
    {
        using LuaFunction set = Context.Load("local name, value = ... _G[name] = value", "set");
        Stack.PushStr(L, name);
        FFI.lua_insert(L, -2);
        set.Call(L, 2, 0);
    }

    public void Dispose() => Context.Dispose();
}
