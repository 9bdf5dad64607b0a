using System;
using System.Diagnostics.CodeAnalysis;
using System.Threading;

namespace Engine;

/// <summary>
/// Base class of scene objects, components and assets. A destroyed object equals null through == and !=.
/// But ?., ??, "is null" and generic code don't treat it as null: use <see cref="IsNone"/> there.
/// </summary>
public partial class Object
{
    static int s_lastId;

    /// <summary>The copy of this scene object or component while it is being copied, else null.</summary>
    internal Object? twin;

    int _id;
    string _name = "";

    [AllowNull]
    public virtual string name
    {
        get
        {
            CheckAlive();
            return _name;
        }
        set
        {
            CheckAlive();
            _name = value ?? "";
        }
    }

    /// <summary>The name, without a check whether the object was destroyed. Empty for components.</summary>
    internal string plainName => _name;

    /// <summary>Unique among living objects. Never changes.</summary>
    public int instanceId
    {
        get
        {
            if (_id == 0)
            {
                int id = Interlocked.Increment(ref s_lastId);
                if (Interlocked.CompareExchange(ref _id, id, 0) == 0) OnIdGiven(id);
            }
            return _id;
        }
    }

    private protected bool hasId => _id != 0;

    private protected virtual void OnIdGiven(int id) { }

    public bool isDestroyed { get; private protected set; }

    /// <summary>Whether a value is null or an object that has been destroyed.</summary>
    public static bool IsNone(object? value) => value is null or Object { isDestroyed: true };

    public static bool operator ==(Object? a, Object? b)
    {
        if (a is null) return b is null || b.isDestroyed;
        return b is null ? a.isDestroyed : ReferenceEquals(a, b);
    }

    public static bool operator !=(Object? a, Object? b) => !(a == b);

    public override bool Equals(object? other) => ReferenceEquals(this, other);
    public override int GetHashCode() => base.GetHashCode();
    public override string ToString() => isDestroyed ? "null" : $"{name} ({GetType().FullName})";

    /// <summary>
    /// Called when the object is destroyed. For components, only called if OnCreate was called before.
    /// </summary>
    protected virtual void OnDestroy() { }

    /// <summary>Throws if the object has been destroyed.</summary>
    protected void CheckAlive()
    {
        if (isDestroyed) ThrowDestroyed();
    }

    void ThrowDestroyed() => throw new InvalidOperationException($"The {GetType().Name} has been destroyed.");

    /// <summary>Calls a callback of this object. Logs exceptions, so that other objects still get their callbacks.</summary>
    /// <param name="listener">This object, cast to the type that declares the callback.</param>
    internal void CallGuarded<T>(T listener, Action<T> callback)
    {
        try
        {
            callback(listener);
        }
        catch (Exception exception)
        {
            Report(exception);
        }
    }

    /// <summary>Logs an exception together with the description of this object.</summary>
    internal void Report(Exception exception) => Log.Write(LogLevel.Exception, GetType().Name, $"{Description}: {exception}");

    private protected virtual string Description => _name;
}
