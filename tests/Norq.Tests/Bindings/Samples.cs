/*
 * Offers a small set of types for trying out bindings: Gadget, together with an enum, an
 * interface, a struct and an extension class. Most of its methods do little but return values that
 * tell how they were called, such as which overload ran, how many elements arrived or whether null
 * was passed. Move and Init call the delegates stored in Moved and init, and do nothing when there
 * are none.
 */
using System;
using System.Collections;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Lua;
using Norq.Utils;

namespace Samples;

public enum Mode : byte { Off, On = 4 }

public interface INamed
{
    string Name { get; }
}

/// <summary>A mutable struct. Scripts get a copy of it.</summary>
public struct Size(int width)
{
    public int width = width;
    /// <summary>
    /// Changes only the instance it is called on. The Size property of Gadget returns a copy, so
    /// gadget.Size.Grow(1) gives 3 while gadget.Size.width stays 2.
    /// </summary>
    public int Grow(int by) => width += by;
}

/// <summary>Has members with the various kinds of arguments and results that bindings support.</summary>
public class Gadget : INamed
{
    public class Part;

    public static Func<int, int>? Rule { get; set; }

    public Action<float>? init;
    public event Action<Gadget, Vector3>? Moved;

    public string Name => "gadget";
    public Size Size { get; set; } = new(2);
    public Vector2? Anchor { get; set; }
    public Mode mode;
    public object? Value;

    public void Move(Vector3 to) => Moved?.Invoke(this, to);
    public void Init() => init?.Invoke(1.5f);

    /// <summary>
    /// Sets both out values even when the result is false: "ab" gives false, 2 and Vector3.up.
    /// </summary>
    public bool TryTake(string key, out int count, out Vector3 place)
    {
        count = key.Length;
        place = Vector3.up;
        return key == "known";
    }

    /// <summary>
    /// The out value stands between two inputs; a distance of 2 sets hit to 4.
    /// </summary>
    public bool Cast(Vector3 from, out float hit, float distance)
    {
        hit = distance * 2;
        return true;
    }

    public float Swap(float keep, ref float a, ref float b)
    {
        (a, b) = (b, a);
        return keep;
    }

    public string March(Vector3 to) => "to";
    /// <summary>
    /// Has the same argument count and first type as the overload below, so only the second
    /// argument can tell them apart.
    /// </summary>
    public void March(float x, float y) { }
    public string March(float speed, Mode mode) => "mode";
    /// <summary>
    /// A null array of values counts as -1 and an empty one as 0, so (null, null) gives "-1" and
    /// ([], ["a"]) gives "0a".
    /// </summary>
    public string Sum(int[]? values, string[]? names) => (values?.Sum() ?? -1) + string.Concat(names ?? []);
    public int Fill(List<float>? list) => list?.Count ?? -1;
    public int Bytes(byte[]? bytes) => bytes?.Length ?? -1;
    public string Echo(StrSlice bytes) => bytes.len.ToString();
    public bool Any(Func<Vector2Int, bool> test) => test(new Vector2Int(3, 4));
    /// <summary>
    /// Null fits both Wait overloads, so the returned text shows which one was picked.
    /// </summary>
    public string Wait(Action? done) => "done";
    public string Wait(Action<int>? done) => "count";
    public string Level(int level = 3, bool loud = false) => $"{level}{loud}";
    public Gadget? Self(Type type) => type.IsInstanceOfType(this) ? this : null;
    public IEnumerator Letters() => "ab".GetEnumerator();
    public char First() => 'g';
    public Handle<Gadget> Place() => new(1 << 30, 5);
    public long Big(long value) => value;
    public int Size2(LuaTable table) => table.Reference > 0 ? 1 : 0;
}

public static class GadgetExtensions
{
    /// <summary>
    /// Can be called on null, as an extension method, and then gives "none" whatever times is. For
    /// a gadget, 0 times gives an empty text and a negative number makes Enumerable.Repeat throw.
    /// </summary>
    public static string Describe(this Gadget? gadget, int times = 1) =>
        gadget == null ? "none" : string.Concat(Enumerable.Repeat(gadget.Name, times));
}
