using System;
using System.Collections.Generic;

namespace Norq.PlatformServices;

/// <summary>
/// Stands in for a class of the phone's native code, whose methods the game calls by name. The client program implements these methods as
/// delegates.
/// </summary>
public sealed class PhoneClass
{
    static readonly Dictionary<string, PhoneClass> s_classes = [];

    readonly string _name;
    readonly Dictionary<string, Func<PhoneArguments, object?>> _methods = [];

    PhoneClass(string name)
    {
        _name = name;
        _methods["getInstance"] = _ => this;
    }

    /// <summary>Returns the class with this name, to which methods can then be added. Creates the class if it doesn't exist yet.</summary>
    public static PhoneClass Of(string name)
    {
        if (!s_classes.TryGetValue(name, out PhoneClass? known)) s_classes.Add(name, known = new PhoneClass(name));
        return known;
    }

    internal static PhoneClass? Find(string name) => s_classes.GetValueOrDefault(name);

    public Func<PhoneArguments, object?>? this[string method]
    {
        get => _methods.GetValueOrDefault(method);
        set => _methods[method] = value ?? throw new ArgumentNullException(nameof(value));
    }

    /// <summary>Implements a method without a result.</summary>
    public void Do(string method, Action<PhoneArguments> action) => this[method] = arguments =>
    {
        action(arguments);
        return null;
    };

    public T? Call<T>(string method, params object?[] arguments) => (T?)Invoke(method, arguments);

    public void Call(string method, params object?[] arguments) => Invoke(method, arguments);

    object? Invoke(string method, object?[] arguments)
    {
        Func<PhoneArguments, object?> implementation = this[method]
            ?? throw new MissingMethodException($"The phone has no method {_name}.{method}");
        return implementation(new PhoneArguments(arguments));
    }
}

/// <summary>The arguments with which a method of a <see cref="PhoneClass"/> is called.</summary>
public readonly struct PhoneArguments(object?[] values)
{
    public int Count => values.Length;
    public object? this[int index] => values[index];
    public string Text(int index) => (string?)values[index] ?? "";
    public int Integer(int index) => (int)values[index]!;
    public float Number(int index) => (float)values[index]!;
    public bool Flag(int index) => (bool)values[index]!;
}
