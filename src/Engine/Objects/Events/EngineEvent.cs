/*
 * Adds typed listeners and calls to the event base, for no, one or three arguments. Each call
 * takes the current listener array first, then runs the authored listeners, then the array's
 * delegates. The casts hold because AddListener accepts only the matching delegate type.
 */
using System;

namespace Engine.Events;

/// <summary>An event without an argument.</summary>
[Stored]
public partial class EngineEvent : EngineEventBase
{
    public void AddListener(Action? call) => Add(call);
    /// <summary>
    /// Removes all equal entries: a listener added twice is gone after one call.
    /// </summary>
    public void RemoveListener(Action? call) => Remove(call);

    public void Invoke()
    {
        // Taken before any listener runs. One added during the call waits for the next Invoke, and
        // one removed is still called. An exception skips the rest.
        ReadOnlySpan<Delegate> listeners = Listeners;
        CallAuthored(default);
        foreach (Delegate listener in listeners) ((Action)listener)();
    }
}

public class EngineEvent<T0> : EngineEventBase
{
    public void AddListener(Action<T0>? call) => Add(call);
    public void RemoveListener(Action<T0>? call) => Remove(call);

    public void Invoke(T0 arg0)
    {
        ReadOnlySpan<Delegate> listeners = Listeners;
        CallAuthored(ArgumentOf(arg0));
        foreach (Delegate listener in listeners) ((Action<T0>)listener)(arg0);
    }

    /// <summary>Like <see cref="Invoke"/>, but logs the listeners' exceptions under the sender's name instead of throwing them.</summary>
    public void InvokeEach(T0 arg0, string sender)
    {
        ReadOnlySpan<Delegate> listeners = Listeners;
        try
        {
            // An exception here skips the remaining authored listeners, but not those added at
            // runtime.
            CallAuthored(ArgumentOf(arg0));
        }
        catch (Exception exception)
        {
            Log.Exception(sender, exception);
        }
        foreach (Delegate listener in listeners)
        {
            try
            {
                ((Action<T0>)listener)(arg0);
            }
            catch (Exception exception)
            {
                Log.Exception(sender, exception);
            }
        }
    }

    /// <summary>
    /// Converts the event's argument for each <see cref="AuthoredListener"/>, which can only take simple values and engine objects.
    /// </summary>
    static CallArgument ArgumentOf(T0 value)
    {
        // Types must match exactly: an int 5 is passed on, while an enum or a double ends as the
        // default argument, like a null engine object.
        if (typeof(T0) == typeof(bool)) return (bool)(object)value!;
        if (typeof(T0) == typeof(int)) return (int)(object)value!;
        if (typeof(T0) == typeof(float)) return (float)(object)value!;
        if (typeof(T0) == typeof(string)) return (string?)(object?)value;
        return value is Object reference ? reference : default(CallArgument);
    }
}

public class EngineEvent<T0, T1, T2> : EngineEventBase
{
    public void AddListener(Action<T0, T1, T2>? call) => Add(call);
    public void RemoveListener(Action<T0, T1, T2>? call) => Remove(call);

    public void Invoke(T0 arg0, T1 arg1, T2 arg2)
    {
        ReadOnlySpan<Delegate> listeners = Listeners;
        // Authored listeners take one argument at most, so they get none of the three, only their
        // stored value if they have one.
        CallAuthored(default);
        foreach (Delegate listener in listeners) ((Action<T0, T1, T2>)listener)(arg0, arg1, arg2);
    }
}
