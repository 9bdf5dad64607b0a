/*
 * Sample types on which the tests of bundles and of the type table rely. Between them they cover
 * inheritance, nested classes, structs, shared objects, generics, components and load hooks. Their
 * defaults and method bodies are part of what the tests expect, so changing a value here can break
 * an assertion elsewhere.
 */
using System;
using System.Collections.Generic;
using System.Linq;

namespace Engine.Tests;

public enum LampKind { Oil, Gas = 5 }

[Stored]
public abstract partial class Fixture : Object
{
    /// <summary>
    /// The value 3 is what a lamp keeps when a file has no height.
    /// </summary>
    public int height = 3;
    public Fixture? next;
}

[Stored]
public partial class Lamp : Fixture
{
    public string? label;
    public LampKind kind;
    [FormerName("brightness"), FormerName("power")] public float intensity = 1;
    /// <summary>
    /// Known to the type table as "offset", without the underscore; error messages use that name
    /// too.
    /// </summary>
    [Stored] Vector3 _offset;
    public Color tint;
    [NotStored] public int lit;
    public event Action? Changed;
    public List<Fixture> neighbours = [];
    public float[]? steps;
    public List<Vector2> outline = [];
    public Dot[] dots = [];
    public Wire wire = new();
    public Socket[] sockets = [];
    /// <summary>
    /// Both fields may hold one instance, which must still be one instance after copying or
    /// loading.
    /// </summary>
    [Shared] public Signal? signal, echo;
    public AnimationCurve? fade;
    public Dial? dial;
    public List<Dial> dials = [];

    public Vector3 offset { get => _offset; set => _offset = value; }
    public bool shining { get; set; }

    /// <summary>
    /// The two overloads differ in parameter type alone, so a call by name has to choose by its
    /// argument: true gives 1, 4 gives 4.
    /// </summary>
    public void Switch(bool on) => lit = on ? 1 : 0;
    public void Switch(int level) => lit = level;
    public void Rename(string text) => label = text;
    [Stored] void Burn() => Changed?.Invoke();
}

/// <summary>Stored as a part of the object that refers to it, because it is neither an <see cref="Object"/> nor marked as shared.</summary>
[Stored]
public partial class Wire
{
    public double length = 0.5;
    public Fixture? end;
}

[Stored]
public partial struct Socket
{
    public ulong serial;
    public Fixture? plug;
}

[Stored(asBytes = true)]
public partial struct Dot
{
    public float x;
    public byte size;
}

[Stored]
public abstract partial class Signal
{
    public string name = "";
}

[Stored]
public partial class BlinkSignal : Signal
{
    public int times;
    public Lamp? lamp;
    [Shared] public Signal? then;
}

/// <summary>Sample for <see cref="SharedAttribute"/> on a class instead of on a field.</summary>
[Stored, Shared]
public abstract partial class Dial;

/// <summary>
/// Carries no attribute itself; NumberDial closes the type parameter and is the type that gets
/// stored.
/// </summary>
public abstract class Dial<T> : Dial
{
    public T? value;
}

[Stored] public sealed partial class NumberDial : Dial<float>;

[Stored]
public partial class Keeper : Component
{
    public Lamp? lamp;
    public Transform? gate;
    public SceneObject? gateObject;
}

/// <summary>Records the calls of its hooks, and the thread on which <see cref="IStoredHooks.Prepare"/> was called.</summary>
[Stored]
public partial class Album : Object, IStoredHooks
{
    public List<Album> others = [];
    public byte[] pixels = [];
    [NotStored] public int prepared, preparedOn, completed, sum;

    void IStoredHooks.Prepare()
    {
        // Lets a test check how an exception thrown by a hook is reported.
        if (pixels is [0]) throw new NotSupportedException("a black image");
        prepared++;
        preparedOn = Environment.CurrentManagedThreadId;
        sum = pixels.Sum(pixel => pixel);
    }

    /// <summary>
    /// Adds 1 if the album's reference to itself is already linked and 100 otherwise, so a total of
    /// 1 means one call, made after linking.
    /// </summary>
    void IStoredHooks.AfterLoad() => completed += others.Contains(this) ? 1 : 100;
}
