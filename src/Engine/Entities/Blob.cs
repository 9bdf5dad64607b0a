using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Threading;

namespace Engine.Entities;

/// <summary>
/// Marks classes whose blobs may be disposed while entities still refer to them: reading such a blob then returns an empty object.
/// </summary>
public interface IEmptyWhenFreed;

/// <summary>
/// Lets unmanaged components refer to an object. The object must not change while jobs read it, and is kept until the blob is disposed.
/// </summary>
public readonly struct Blob<T> : IDisposable, IEquatable<Blob<T>> where T : class
{
    static readonly Lock s_gate = new();
    static readonly Stack<int> s_free = [];
    /// <summary>
    /// Slot 0 stays empty, for default blobs. To grow, the array is replaced by a larger copy, so that jobs can read at the same time.
    /// </summary>
    static (T? Value, int Version)[] s_slots = new (T?, int)[16];
    static int s_count = 1;
    static readonly T? s_empty = typeof(T).IsAssignableTo(typeof(IEmptyWhenFreed)) ? Activator.CreateInstance<T>() : null;

    readonly int _slot, _version;

    public Blob(T value)
    {
        lock (s_gate)
        {
            if (!s_free.TryPop(out _slot))
            {
                if (s_count == s_slots.Length) Array.Resize(ref s_slots, s_count * 2);
                _slot = s_count++;
            }
            ref (T? Value, int Version) slot = ref s_slots[_slot];
            _version = slot.Version;
            slot.Value = value;
        }
    }

    /// <summary>Whether the blob was created and isn't disposed yet.</summary>
    public bool IsCreated => s_slots[_slot] is { Value: not null } slot && slot.Version == _version;

    public T Value
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            (T? value, int version) = s_slots[_slot];
            return value is not null && version == _version ? value : EmptyOrThrow();
        }
    }

    /// <summary>Does nothing if the blob is disposed already.</summary>
    public void Dispose()
    {
        lock (s_gate)
        {
            if (!IsCreated) return;
            s_slots[_slot] = (null, _version + 1);
            s_free.Push(_slot);
        }
    }

    static T EmptyOrThrow() =>
        s_empty ?? throw new InvalidOperationException($"This blob of {typeof(T).Name} was never created or is disposed");

    public bool Equals(Blob<T> other) => _slot == other._slot && _version == other._version;
    public override bool Equals(object? other) => other is Blob<T> blob && Equals(blob);
    public override int GetHashCode() => _slot;
    public static bool operator ==(Blob<T> a, Blob<T> b) => a.Equals(b);
    public static bool operator !=(Blob<T> a, Blob<T> b) => !a.Equals(b);
}
