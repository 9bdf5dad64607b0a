using System;
using System.Diagnostics.CodeAnalysis;
using System.Threading;

namespace Engine;

/// <summary>
/// The base of everything that lives in the engine and can be destroyed. A destroyed object equals null through == and !=;
/// ?., ??, "is null" and generic code don't see that, so they ask <see cref="IsNone"/>.
/// </summary>
public partial class Object
{
    static int s_lastId;

    /// <summary>The copy of this object while a copy is under way.</summary>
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

    /// <summary>Also of a destroyed object.</summary>
    internal string plainName => _name;

    /// <summary>Unique among living objects and the same for life.</summary>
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

    /// <summary>Last notice: the place to free what only this object holds. A component gets it only if it was ever created.</summary>
    protected virtual void OnDestroy() { }

    /// <summary>Every operation on a destroyed object ends here.</summary>
    protected void CheckAlive()
    {
        if (isDestroyed) ThrowDestroyed();
    }

    void ThrowDestroyed() => throw new InvalidOperationException($"The {GetType().Name} has been destroyed.");

    /// <summary>
    /// Hands a notice to this object, as one of its classes or interfaces takes it.
    /// An error is logged, and the others still get theirs.
    /// </summary>
    internal void CallGuarded<T>(T listener, Action<T> notice)
    {
        try
        {
            notice(listener);
        }
        catch (Exception exception)
        {
            Report(exception);
        }
    }

    /// <summary>Logs what game code threw, with the object that it ran on, so that the others go on.</summary>
    internal void Report(Exception exception) => Log.Write(LogLevel.Exception, GetType().Name, $"{Description}: {exception}");

    private protected virtual string Description => _name;
}
