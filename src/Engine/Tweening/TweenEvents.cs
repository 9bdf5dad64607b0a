/*
 * Keeps a table with one row per event id and a fixed number of listener slots in each row. Add
 * creates the table on first use and fills the first free slot; Dispatch walks the row in slot
 * order, calling live listeners and clearing dead slots. Until the table exists, Remove and
 * Dispatch do nothing, whereas RemoveNewest throws.
 */
using System;
using Engine;

/// <summary>
/// Listeners of numbered events.
/// Each listener belongs to a scene object, and is no longer called after this object was destroyed.
/// </summary>
static class TweenEvents
{
    struct Slot
    {
        public SceneObject? caller;
        public Action<TweenEvent>? listener;
        /// <summary>Serial number: higher for listeners that were added later.</summary>
        public int age;

        public readonly bool isFree => listener == null || caller == null;
    }

    static Slot[,]? s_slots;
    static int s_age;

    public static void Add(SceneObject? caller, int id, Action<TweenEvent>? listener)
    {
        // The limits are read only here, so changing them has no effect on an existing table until
        // Reset drops it.
        s_slots ??= new Slot[Tweener.EVENTS_MAX, Tweener.LISTENERS_MAX];
        CheckId(id);
        for (int i = 0; i < s_slots.GetLength(1); i++)
        {
            ref Slot slot = ref s_slots[id, i];
            if (slot.isFree)
            {
                // Reused slots break the link between position and age: if slot 0 is refilled
                // after slot 1, it holds the newer listener. RemoveNewest therefore compares ages.
                slot = new Slot { caller = caller, listener = listener, age = ++s_age };
                return;
            }
            if (slot.caller == caller && slot.listener == listener) return;
        }
        Log.Error("Tweener",
            $"Event {id} already has {s_slots.GetLength(1)} listeners. To allow more, set LISTENERS_MAX before adding the first one");
    }

    public static bool Remove(SceneObject? caller, int id, Action<TweenEvent>? listener)
    {
        if (s_slots == null) return false;
        CheckId(id);
        for (int i = 0; i < s_slots.GetLength(1); i++)
        {
            ref Slot slot = ref s_slots[id, i];
            if (slot.listener == null || slot.caller != caller || slot.listener != listener) continue;
            slot = default;
            return true;
        }
        return false;
    }

    /// <summary>Removes the listener that was added to the event last.</summary>
    public static bool RemoveNewest(int id)
    {
        if (s_slots == null) throw new NullReferenceException("No listener was ever added");
        CheckId(id);
        int newest = -1;
        for (int i = 0; i < s_slots.GetLength(1); i++)
            if (!s_slots[id, i].isFree && (newest < 0 || s_slots[id, i].age > s_slots[id, newest].age)) newest = i;
        if (newest < 0) return false;
        s_slots[id, newest] = default;
        return true;
    }

    public static void Dispatch(int id, object? data)
    {
        if (s_slots == null) return;
        CheckId(id);
        for (int i = 0; i < s_slots.GetLength(1); i++)
        {
            // Works on a copy, so the call doesn't depend on the slot, which the listener may
            // clear by removing itself.
            Slot slot = s_slots[id, i];
            if (slot.isFree) s_slots[id, i] = default;
            else slot.listener!(new TweenEvent(id, data));
        }
    }

    public static void Reset() => s_slots = null;

    static void CheckId(int id)
    {
        // The cast turns negative ids into huge numbers, -1 into 4294967295, so one comparison
        // rejects both ends. Callers must make sure that the table exists.
        if ((uint)id >= (uint)s_slots!.GetLength(0))
            throw new IndexOutOfRangeException($"There is no event {id}: ids range from 0 to {s_slots.GetLength(0) - 1}");
    }
}
