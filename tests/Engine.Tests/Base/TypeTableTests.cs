/*
 * Tests what TypeTable offers for stored types: copying objects, calling members by name and
 * setting numbers in fields. For copying, the nested Copier decides which references are kept and
 * which are followed, while StoredType creates the instances and copies their fields, calling back
 * into Copier for the references it meets. The other tests look up the type of Lamp and act on an
 * instance through names alone.
 */
using System;
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

public class TypeTableTests
{
    /// <summary>Copies an object and all objects that it refers to, except for those in <c>kept</c>.</summary>
    sealed class Copier(params Object[] kept) : StoredCopier
    {
        /// <summary>
        /// Compares by reference, so two distinct objects with equal content still get a copy each.
        /// </summary>
        readonly Dictionary<object, object> _copies = new(ReferenceEqualityComparer.Instance);

        /// <summary>
        /// Kept objects are returned as they are, so the copy refers to the original instance;
        /// others are copied like shared ones.
        /// </summary>
        public override Object Remap(Object original) => Array.IndexOf(kept, original) >= 0 ? original : (Object)RemapShared(original);

        public override object RemapShared(object original)
        {
            if (_copies.TryGetValue(original, out object? copy)) return copy;
            StoredType type = TypeTable.Get(original.GetType());
            // The copy is registered before its fields are filled. The lamp refers to inside and
            // inside back to the lamp, so registering afterwards would recurse without end.
            _copies.Add(original, copy = type.Create());
            type.Copy(original, copy, this);
            return copy;
        }
    }

    [Fact]
    public void Objects_shared_in_the_original_are_shared_in_the_copy()
    {
        Lamp outside = new(), inside = new() { height = 9 };
        BlinkSignal signal = new() { name = "stop", times = 3 };
        signal.then = signal;
        Lamp lamp = new()
        {
            label = "gate", kind = LampKind.Gas, offset = new Vector3(1, 2, 3), lit = 7, next = inside, signal = signal, echo = signal,
            wire = new Wire { length = 2, end = inside }, sockets = [new Socket { serial = ulong.MaxValue, plug = outside }], steps = [1, 2],
        };
        lamp.neighbours.AddRange([outside, inside]);
        // One dial is placed in a field and in a list; its class, not the fields, is marked as
        // shared.
        lamp.dials.Add(lamp.dial = new NumberDial { value = 0.5f });
        inside.next = lamp;

        var copy = (Lamp)new Copier(outside).Remap(lamp);

        // The original's lit is 7, but the field isn't stored, so the copy has the default 0.
        Assert.Equal(("gate", LampKind.Gas, new Vector3(1, 2, 3), 0), (copy.label, copy.kind, copy.offset, copy.lit));
        Assert.NotSame(inside, copy.next);
        Assert.Equal(9, copy.next!.height);
        Assert.Same(copy, copy.next.next);
        Assert.Equal([outside, copy.next], copy.neighbours);
        // Wire is neither an Object nor shared, so it is copied as a part of the lamp, while the
        // reference inside it is still remapped.
        Assert.NotSame(lamp.wire, copy.wire);
        Assert.Equal((2.0, copy.next), (copy.wire.length, copy.wire.end));
        Assert.Equal((ulong.MaxValue, outside), (copy.sockets[0].serial, copy.sockets[0].plug));
        Assert.NotSame(signal, copy.signal);
        Assert.Same(copy.signal, copy.echo);
        Assert.Same(copy.signal, Assert.IsType<BlinkSignal>(copy.signal).then);
        Assert.NotSame(lamp.dial, copy.dial);
        Assert.Same(copy.dial, copy.dials[0]);
        Assert.Equal(0.5f, Assert.IsType<NumberDial>(copy.dial).value);
        // Writing to the copy's array shows that the two lamps don't share it.
        copy.steps![0] = 5;
        Assert.Equal(1, lamp.steps[0]);
    }

    [Fact]
    public void Methods_and_properties_are_called_by_name()
    {
        StoredType type = TypeTable.Find("Engine.Tests.Lamp")!;
        Lamp lamp = new();
        int burned = 0;
        lamp.Changed += () => burned++;

        Assert.True(type.Call(lamp, "Switch", 4));
        Assert.Equal(4, lamp.lit);
        Assert.True(type.Call(lamp, "Switch", true));
        Assert.Equal(1, lamp.lit);
        Assert.True(type.Call(lamp, "Rename", "porch"));
        Assert.True(type.Call(lamp, "shining", true));
        // Burn is private and takes no argument; it is callable because it is marked as stored,
        // and default stands for the absent argument.
        Assert.True(type.Call(lamp, "Burn", default));
        Assert.Equal(("porch", true, 1), (lamp.label, lamp.shining, burned));
        // A float fits neither the bool nor the int overload, and a call without a match returns
        // false instead of throwing.
        Assert.False(type.Call(lamp, "Switch", 1.5f));
        Assert.False(type.Call(lamp, "Explode", default));
    }

    [Fact]
    public void Single_numbers_or_all_numbers_of_a_field_can_be_set()
    {
        StoredType type = TypeTable.Get(typeof(Lamp));
        Lamp lamp = new() { offset = new Vector3(1, 2, 3) };
        StoredField offset = type.FindField("offset")!, height = type.FindField("height")!;

        // A Vector3 consists of three numbers, an int of one, and a string has none that could be
        // set.
        Assert.Equal((3, 1, 0), (offset.NumberCount, height.NumberCount, type.FindField("label")!.NumberCount));
        offset.SetNumber(lamp, 1, 8);
        // Fractions are cut off, not rounded, when the field is an int: 12.7 becomes 12, and 7.9
        // below becomes 7.
        height.SetNumber(lamp, 0, 12.7f);
        Assert.Equal((new Vector3(1, 8, 3), 12, 3f), (lamp.offset, lamp.height, offset.GetNumber(lamp, 2)));
        offset.SetNumbers(lamp, [4, 5, 6]);
        height.SetNumbers(lamp, [7.9f]);
        Assert.Equal((new Vector3(4, 5, 6), 7), (lamp.offset, lamp.height));
        Assert.Same(type.FindField("intensity"), type.FindField("brightness")); // a clip may use the field's former name
    }
}
