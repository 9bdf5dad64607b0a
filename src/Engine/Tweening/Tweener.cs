using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using Engine;

/// <summary>
/// Starts and advances tweens: values that change over time and with them places, sizes, colours and whatever callbacks make of them.
/// Tweens, settings and listeners belong to the program and outlive the scripts that made them.
/// </summary>
[Stored]
public sealed partial class Tweener : Behaviour
{
    const int CAPACITY = 400, MAX_CAPACITY = 1 << 16;
    /// <summary>Numbers of tweens stay positive up to here.</summary>
    const uint MAX_COUNTER = 0x7FFF;

    static TweenDescr[]? s_tweens;
    /// <summary>All up to the highest in use, in the order in which they began: of two that lead the same, the last is seen.</summary>
    static readonly List<TweenDescr> s_row = [];
    static int s_capacity = CAPACITY, s_maxSearch = -1;
    static uint s_counter;
    /// <summary>The frame of the last advance, and how many there were.</summary>
    static int s_frame = -1, s_advance;
    static bool s_isAdvancing;
    /// <summary>Whether some have come since then.</summary>
    static bool s_hasNew;
    internal static SceneObject? s_holder;

    public static bool throwErrors = true;
    public static float tau = MathF.Tau, PI_DIV2 = MathF.PI / 2;
    /// <summary>The time steps of the last advance: in real seconds, the one that the game sets, and in game seconds.</summary>
    public static float dtEstimated = -1, dtManual, dtActual;
    public static int EVENTS_MAX = 10, LISTENERS_MAX = 10;
    /// <summary>No slot below it is free.</summary>
    public static int startSearch;
    public static TweenDescr? d;
    /// <summary>Curves that end where they start.</summary>
    public static AnimationCurve? punch = MakePunch(), shake = MakeShake();

    /// <summary>The highest slot in use.</summary>
    public static int maxSearch => s_maxSearch;
    public static int maxSimulataneousTweens => s_capacity;

    /// <summary>The object of tweens that need none.</summary>
    public static SceneObject? tweenEmpty
    {
        get
        {
            Prepare();
            return s_holder;
        }
    }

    public static int tweensRunning
    {
        get
        {
            int count = 0;
            foreach (TweenDescr tween in Used) count += tween.toggle ? 1 : 0;
            return count;
        }
    }

    static ReadOnlySpan<TweenDescr> Used => s_tweens.AsSpan(0, s_tweens == null ? 0 : s_maxSearch + 1);

    public static void init() => Prepare();
    public static void init(int maxSimultaneousTweens) => init(maxSimultaneousTweens, 0);

    /// <summary>Room for so many tweens at once; when they don't suffice there will be more. Sequences take what they need.</summary>
    public static void init(int maxSimultaneousTweens, int maxSimultaneousSequences)
    {
        int capacity = Math.Clamp(maxSimultaneousTweens, 1, MAX_CAPACITY);
        if (s_tweens == null) s_capacity = capacity;
        else if (capacity > s_capacity) Grow(capacity);
        Prepare();
    }

    /// <summary>Ends all tweens without a word.</summary>
    public static void reset()
    {
        foreach (TweenDescr tween in Used)
        {
            tween.destroyOnComplete = false;
            tween.Free();
        }
        s_tweens = null;
        s_row.Clear();
        s_maxSearch = -1;
        startSearch = 0;
        Destroy(s_holder);
        s_holder = null;
    }

    public void Update() => update();

    /// <summary>One step for all tweens. It happens by itself, and once a frame.</summary>
    public static void update()
    {
        Prepare();
        Advance();
    }

    internal static void Advance()
    {
        if (s_tweens == null || s_frame == Time.frameCount) return;
        s_frame = Time.frameCount;
        dtEstimated = dtEstimated < 0 ? 0 : Time.unscaledDeltaTime;
        dtActual = Time.deltaTime;
        AdvanceAll(onlyNew: false);
        while (s_maxSearch > 0 && !s_tweens[s_maxSearch].toggle) s_maxSearch--;
        if (s_row.Count > s_maxSearch + 1) CloseRow();
    }

    /// <summary>
    /// Those that have come since then show where they begin, when that isn't where their target is:
    /// it would be seen for a frame as it is by itself.
    /// </summary>
    internal static void BeginNew()
    {
        if (s_hasNew) AdvanceAll(onlyNew: true);
    }

    static void AdvanceAll(bool onlyNew)
    {
        s_advance++;
        s_hasNew = false;
        s_isAdvancing = true;
        for (int place = 0; place < s_row.Count; place++)
            try
            {
                AdvanceFrom(ref place, onlyNew);
            }
            catch (Exception exception)
            {
                // What it works on is gone; it would fail for ever.
                Log.Exception("Tweener", exception);
                if (place < s_row.Count) Free(s_row[place]);
            }
        s_isAdvancing = false;
    }

    /// <param name="place">Tells where an error happened; a local counter is faster.</param>
    static void AdvanceFrom(ref int place, bool onlyNew)
    {
        int advance = s_advance;
        // A callback may start more, and reset everything.
        for (int i = place; i < s_row.Count; i++)
        {
            place = i;
            TweenDescr tween = s_row[i];
            if (!tween.toggle || tween.place != i || tween.startedIn == advance || onlyNew && !tween.beginsElsewhere) continue;
            if (tween.Advance(isGuarded: true, isNew: onlyNew)) Finish(tween);
        }
        place = s_row.Count;
    }

    /// <summary>Without gaps where those stood that have begun again, further back.</summary>
    static void CloseRow()
    {
        int count = 0;
        for (int i = 0; i < s_row.Count; i++)
        {
            TweenDescr tween = s_row[i];
            if (tween.place != i || !tween.toggle && tween.slot > s_maxSearch) continue;
            if (count < i) (s_row[count], tween.place) = (tween, count);
            count++;
        }
        s_row.RemoveRange(count, s_row.Count - count);
    }

    /// <summary>Everything as at the program's start.</summary>
    internal static void ResetAll()
    {
        reset();
        TweenEvents.Reset();
        s_capacity = CAPACITY;
        s_frame = -1;
        throwErrors = true;
        (tau, PI_DIV2) = (MathF.Tau, MathF.PI / 2);
        (dtEstimated, dtManual, dtActual) = (-1, 0, 0);
        EVENTS_MAX = LISTENERS_MAX = 10;
        d = null;
        (punch, shake) = (MakePunch(), MakeShake());
    }

    static void Prepare()
    {
        if (s_tweens != null) return;
        s_tweens = new TweenDescr[s_capacity];
        for (int i = 0; i < s_capacity; i++) s_tweens[i] = new TweenDescr();
        s_maxSearch = -1;
        MakeHolder();
    }

    static void MakeHolder()
    {
        s_holder = new SceneObject("~Tweener", typeof(Tweener)) { flags = ObjectFlags.NotEditable };
        DontDestroyOnLoad(s_holder);
    }

    /// <summary>A free tween, made ready; null when there can't be more.</summary>
    static TweenDescr? Take()
    {
        Prepare();
        int slot = FindFree(Math.Clamp(startSearch, 0, s_capacity));
        if (slot == s_capacity) slot = FindFree(0);
        if (slot == MAX_CAPACITY)
        {
            logError($"All {MAX_CAPACITY} tweens are in use");
            return null;
        }
        if (slot == s_capacity) Grow(Math.Min(s_capacity * 2, MAX_CAPACITY));
        startSearch = slot + 1;
        s_maxSearch = Math.Max(s_maxSearch, slot);
        s_counter = s_counter % MAX_COUNTER + 1;
        TweenDescr tween = s_tweens![slot];
        tween.Begin(slot, s_counter);
        tween.startedIn = s_isAdvancing ? s_advance : 0;
        if (s_row.Count > s_capacity * 2 && !s_isAdvancing) CloseRow(); // however many begin in a frame
        tween.place = s_row.Count;
        s_row.Add(tween);
        s_hasNew = true;
        return tween;
    }

    static int FindFree(int from)
    {
        while (from < s_capacity && (s_tweens![from].toggle || s_tweens[from].isCalling)) from++;
        return from;
    }

    static void Grow(int capacity)
    {
        Array.Resize(ref s_tweens, capacity);
        for (; s_capacity < capacity; s_capacity++) s_tweens[s_capacity] = new TweenDescr();
    }

    /// <summary>Apart from the loop over all, which is faster without it.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static void Finish(TweenDescr tween)
    {
        if (tween.hasExtraOnCompletes && tween.trans != null) tween.CompleteGuarded();
        if (tween.toggle) Free(tween);
    }

    static void Free(TweenDescr tween)
    {
        tween.Free();
        startSearch = Math.Min(startSearch, tween.slot);
    }

    static AnimationCurve MakePunch()
    {
        const int SWINGS = 6;
        var keys = new Keyframe[SWINGS + 2];
        float reach = 1;
        for (int i = 1; i <= SWINGS; i++, reach *= -0.55f) keys[i] = new Keyframe((i - 0.5f) / SWINGS, reach);
        keys[0].outTangent = SWINGS * MathF.PI;
        keys[^1].time = 1;
        return new AnimationCurve(keys);
    }

    static AnimationCurve MakeShake() => new(
        new Keyframe(0, 0, 0, MathF.Tau), new Keyframe(0.25f, 1), new Keyframe(0.75f, -1), new Keyframe(1, 0, MathF.Tau, 0));
}
