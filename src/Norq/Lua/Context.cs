using System;
using System.Collections.Generic;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// One Lua state and all that lives until its owner disposes it. All Lua work runs on the main thread, the scripts' own finalizers too.
/// Objects that refer to a disposed context find its state gone and do nothing.
/// </summary>
public sealed unsafe partial class Context : IDisposable
{
    public const int MAX_INTERN_STR_LENGTH = 64;
    public const int MAX_INTERN_STR_CACHE_CAPACITY = 512;

    /// <summary>What every new state gets before any script runs, in this order.</summary>
    public static readonly List<Action<Context>> Registrations =
        [NativeUtils.Bind, AreaOfInterestExtensions.Bind, InterestObjectQuery.Bind];

    /// <summary>The file of a module path, or none, and the name under which its code is compiled.</summary>
    public delegate byte[]? FileLoader(string path, out string chunkName);

    readonly FileLoader _loader;
    nint _l;
    GCHandle _self;

    /// <summary>The state; 0 once disposed.</summary>
    public nint L => _l;
    public UserDataCache Userdata { get; }
    public LuaVariableCache VariableCache { get; } = new();
    public LuaDelegationCache DelegationCache { get; }

    internal int RunningCalls;

    // Registry references of the prelude's functions.
    internal int RaiserReference { get; }
    internal int ErrHandlerReference { get; }
    internal int GetFieldReference { get; }
    internal int ToStringReference { get; }

    public Context(FileLoader loader)
    {
        _loader = loader;
        nint L = _l = luaL_newstate();
        if (L == 0) throw new OutOfMemoryException("No memory for a Lua state.");

        // Lua leaves room for a pointer in front of each state and copies it to its coroutines.
        _self = GCHandle.Alloc(this);
        ((nint*)L)[-1] = GCHandle.ToIntPtr(_self);
        try
        {
            lua_atpanic(L, &AtPanic);
            luaL_openlibs(L);
            LoadBuffer(L, Encoding.UTF8.GetBytes(PRELUDE), "prelude");
            lua_pushlightuserdata(L, (void*)L);
            Stack.Call(L, 1, 4);
            ToStringReference = luaL_ref(L, REGISTRY);
            GetFieldReference = luaL_ref(L, REGISTRY);
            ErrHandlerReference = luaL_ref(L, REGISTRY);
            RaiserReference = luaL_ref(L, REGISTRY);

            Userdata = new UserDataCache(this);
            Userdata.RegisterNativeFunctionPtr();
            DelegationCache = new LuaDelegationCache(L);
            InitUserdata();
            InitLoader();
        }
        catch
        {
            Dispose();
            throw;
        }
    }

    /// <summary>The context of a state or one of its coroutines.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Context FromIntPtr(nint L) => Unsafe.As<Context>(GCHandle.FromIntPtr(((nint*)L)[-1]).Target!);

    /// <summary>Once a frame: frees dropped references and checks that nobody left values on the stack.</summary>
    public void OnUpdate()
    {
        if (_l == 0) return;
        VariableCache.Recycle(_l);
        DelegationCache.Advance();
        CheckStack();
    }

    /// <summary>
    /// Frees whatever scripts have dropped. By itself Lua passes over what is older until its own memory has doubled, and a picture takes
    /// only a few bytes of that.
    /// </summary>
    public void Collect()
    {
        using LuaFunction collect = Load("collectgarbage()", "collect");
        collect.Call(_l, 0, 0);
    }

    public void CheckStack()
    {
        int height = _l == 0 ? 0 : lua_gettop(_l);
        if (height == 0) return;
        Log.Error("", $"Some function not remove temp value({lua_type(_l, -1)}/{height}) from lua stack.");
        lua_settop(_l, 0);
    }

    public void Dispose()
    {
        if (_l == 0) return;
        if (RunningCalls > 0) throw new InvalidOperationException("A Lua state can't be closed from a script that runs in it.");
        lua_close(_l); // runs the finalizers of all userdata, which still look this context up
        _l = 0;
        _self.Free();
    }

    /// <summary>Registers a type whose members are written by hand.</summary>
    internal void Bind(Type type, UserDataCache.UserDataBinder members)
    {
        UserData.Builder builder = new(this, type, type.Name, serializable: false);
        members(builder);
        Userdata.Bind(builder.Build(), members);
    }

    void InitUserdata()
    {
        foreach (Action<Context> register in Registrations)
        {
            Type unit = register.Method.DeclaringType!;
            string kind = unit.IsDefined(typeof(CodeGenIndexAttribute)) ? "CodeGenIndex" : "CustomExportToLua";
            Log.Info("", $"Bind {kind} {unit.FullName}");
            register(this);
        }
        Log.Info("", "InitUserdata finished...");
    }

    /// <summary>
    /// Nothing that we call can get here. If it does, managed frames were about to be jumped over, and the process can't go on.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int AtPanic(nint L)
    {
        Environment.FailFast("[Lua] Unprotected error in call to Lua API.\n" + Stack.CheckStr(L, -1));
        return 0;
    }
}

/// <summary>Marks the class that registers the generated bindings with a context.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CodeGenIndexAttribute : Attribute;
