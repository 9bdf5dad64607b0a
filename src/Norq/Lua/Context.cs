using System;
using System.Collections.Generic;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>A Lua state with its caches and bindings. All Lua code runs on the main thread, including finalizers.</summary>
public sealed unsafe partial class Context : IDisposable
{
    public const int MAX_INTERN_STR_LENGTH = 64;
    public const int MAX_INTERN_STR_CACHE_CAPACITY = 512;

    /// <summary>Callbacks that register types and functions with each new Lua state, in this order, before any script runs.</summary>
    public static readonly List<Action<Context>> Registrations =
        [NativeUtils.Bind, AreaOfInterestExtensions.Bind, InterestObjectQuery.Bind];

    /// <summary>Returns the content of a module's file, or null if there is none, and the name for the compiled chunk.</summary>
    public delegate byte[]? FileLoader(string path, out string chunkName);

    readonly FileLoader _loader;
    nint _l;
    GCHandle _self;

    /// <summary>The Lua state; 0 after the context was disposed.</summary>
    public nint L => _l;
    public UserDataCache Userdata { get; }
    public LuaVariableCache VariableCache { get; } = new();
    public LuaDelegationCache DelegationCache { get; }

    internal int RunningCalls;

    // Registry references of the values that the Lua code in PRELUDE returns.
    internal int RaiserReference { get; }
    internal int ErrHandlerReference { get; }
    internal int GetFieldReference { get; }
    internal int ToStringReference { get; }

    public Context(FileLoader loader)
    {
        _loader = loader;
        nint L = _l = luaL_newstate();
        if (L == 0) throw new OutOfMemoryException("No memory for a Lua state.");

        // Lua reserves space for a pointer in front of each state, and copies the pointer to new coroutines. FromIntPtr finds the context
        // through this pointer.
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

    /// <summary>Returns the context of a Lua state or of one of its coroutines.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Context FromIntPtr(nint L) => Unsafe.As<Context>(GCHandle.FromIntPtr(((nint*)L)[-1]).Target!);

    /// <summary>Called once per frame. Frees released references to Lua values, and checks that no values were left on the stack.</summary>
    public void OnUpdate()
    {
        if (_l == 0) return;
        VariableCache.Recycle(_l);
        DelegationCache.Advance();
        CheckStack();
    }

    /// <summary>
    /// Runs a full garbage collection. Lua itself would free unused textures late, because each takes only a few bytes of Lua's memory.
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
        lua_close(_l); // runs the finalizers of all userdata, which still need this context
        _l = 0;
        _self.Free();
    }

    /// <summary>Registers a type with hand-written bindings.</summary>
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
            Type declaringType = register.Method.DeclaringType!;
            string kind = declaringType.IsDefined(typeof(CodeGenIndexAttribute)) ? "CodeGenIndex" : "CustomExportToLua";
            Log.Info("", $"Bind {kind} {declaringType.FullName}");
            register(this);
        }
        Log.Info("", "InitUserdata finished...");
    }

    /// <summary>
    /// Called for a Lua error outside a protected call. Lua can't recover from it, so this ends the process with a message.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int AtPanic(nint L)
    {
        Environment.FailFast("[Lua] Unprotected error in call to Lua API.\n" + Stack.CheckStr(L, -1));
        return 0;
    }
}

/// <summary>Marks the class that registers the generated bindings.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CodeGenIndexAttribute : Attribute;
