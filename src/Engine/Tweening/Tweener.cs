using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using Engine;

/// <summary>
/// Starts and advances tweens, which change positions, sizes, colours and other values over time.
/// Tweens, settings and listeners are global: all scripts share them.
/// </summary>
[Stored]
public sealed partial class Tweener : Behaviour
{
    const int CAPACITY = 400, MAX_CAPACITY = 1 << 16;
    /// <summary>New tweens are numbered from 1 to this maximum, then from 1 again. Higher numbers would lead to negative ids.</summary>
    const uint MAX_COUNTER = 0x7FFF;

    static TweenDescr[]? s_tweens;
    /// <summary>
    /// The tweens in the order in which they started, and free tween objects.
    /// If several tweens change the same property, the last one wins.
    /// </summary>
    static readonly List<TweenDescr> s_inOrder = [];
    static int s_capacity = CAPACITY, s_maxSearch = -1;
    static uint s_counter;
    /// <summary>Frame number of the last update, and number of updates so far.</summary>
    static int s_frame = -1, s_advance;
    static bool s_isAdvancing;
    /// <summary>Whether tweens were created since the last update.</summary>
    static bool s_hasNew;
    internal static SceneObject? s_holder;

    public static bool throwErrors = true;
    public static float tau = MathF.Tau, PI_DIV2 = MathF.PI / 2;
    /// <summary>
    /// Seconds by which tweens advance per frame: dtActual for tweens in game time, dtEstimated for tweens in unscaled time, and dtManual,
    /// which scripts set, for tweens in manual time.
    /// </summary>
    public static float dtEstimated = -1, dtManual, dtActual;
    public static int EVENTS_MAX = 10, LISTENERS_MAX = 10;
    /// <summary>Where the search for a free slot starts. Slots below it are normally in use.</summary>
    public static int startSearch;
    public static TweenDescr? d;
    /// <summary>Curves that oscillate around 0 and end there.</summary>
    public static AnimationCurve? punch = MakePunch(), shake = MakeShake();

    /// <summary>No slot above this one is in use.</summary>
    public static int maxSearch => s_maxSearch;
    public static int maxSimulataneousTweens => s_capacity;

    /// <summary>The shared object of tweens without a target of their own.</summary>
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

    /// <summary>
    /// Sets the initial capacity for tweens, which grows when needed. The number of sequences is ignored, because they need no capacity.
    /// </summary>
    public static void init(int maxSimultaneousTweens, int maxSimultaneousSequences)
    {
        int capacity = Math.Clamp(maxSimultaneousTweens, 1, MAX_CAPACITY);
        if (s_tweens == null) s_capacity = capacity;
        else if (capacity > s_capacity) Grow(capacity);
        Prepare();
    }

    /// <summary>Ends all tweens without calling their callbacks.</summary>
    public static void reset()
    {
        foreach (TweenDescr tween in Used)
        {
            tween.destroyOnComplete = false;
            tween.Free();
        }
        s_tweens = null;
        s_inOrder.Clear();
        s_maxSearch = -1;
        startSearch = 0;
        Destroy(s_holder);
        s_holder = null;
    }

    public void Update() => update();

    /// <summary>Advances all tweens. The engine does this in every frame, and further calls in the same frame have no effect.</summary>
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
        if (s_inOrder.Count > s_maxSearch + 1) CompactOrder();
    }

    /// <summary>
    /// Applies the start values that were given for new tweens.
    /// Otherwise, the targets would be drawn with their old values for one more frame.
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
        for (int index = 0; index < s_inOrder.Count; index++)
            try
            {
                AdvanceFrom(ref index, onlyNew);
            }
            catch (Exception exception)
            {
                // The tween can't change its target, for example because a component was removed.
                // It would fail in every frame, so it is ended.
                Log.Exception("Tweener", exception);
                if (index < s_inOrder.Count) Free(s_inOrder[index]);
            }
        s_isAdvancing = false;
    }

    /// <param name="index">Index of the first tween to advance. If a tween throws an exception, this is set to the tween's index.</param>
    static void AdvanceFrom(ref int index, bool onlyNew)
    {
        int advance = s_advance;
        // Callbacks may start more tweens or reset everything, so the count can change.
        // A local loop variable is faster than the ref parameter.
        for (int i = index; i < s_inOrder.Count; i++)
        {
            index = i;
            TweenDescr tween = s_inOrder[i];
            if (!tween.toggle || tween.orderIndex != i || tween.startedIn == advance || onlyNew && !tween.hasGivenStart) continue;
            if (tween.Advance(isGuarded: true, isNew: onlyNew)) Finish(tween);
        }
        index = s_inOrder.Count;
    }

    /// <summary>
    /// Removes entries that are no longer needed from <see cref="s_inOrder"/>, such as the old entry of a tween object that was reused.
    /// </summary>
    static void CompactOrder()
    {
        int count = 0;
        for (int i = 0; i < s_inOrder.Count; i++)
        {
            TweenDescr tween = s_inOrder[i];
            if (tween.orderIndex != i || !tween.toggle && tween.slot > s_maxSearch) continue;
            if (count < i)
            {
                s_inOrder[count] = tween;
                tween.orderIndex = count;
            }
            count++;
        }
        s_inOrder.RemoveRange(count, s_inOrder.Count - count);
    }

    /// <summary>Resets tweens, listeners and settings to their state at the start of the program.</summary>
    internal static void ResetAll()
    {
        reset();
        TweenEvents.Reset();
        s_capacity = CAPACITY;
        s_frame = -1;
        throwErrors = true;
        tau = MathF.Tau;
        PI_DIV2 = MathF.PI / 2;
        dtEstimated = -1;
        dtManual = 0;
        dtActual = 0;
        EVENTS_MAX = LISTENERS_MAX = 10;
        d = null;
        punch = MakePunch();
        shake = MakeShake();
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

    /// <summary>Returns a free tween, ready to be set up. Null if the maximum number is in use.</summary>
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
        if (s_inOrder.Count > s_capacity * 2 && !s_isAdvancing) CompactOrder(); // limits the list, however many tweens start in one frame
        tween.orderIndex = s_inOrder.Count;
        s_inOrder.Add(tween);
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

    /// <summary>
    /// Completes and frees a tween that has ended. Not inlined, because the loop over all tweens is faster without this code.
    /// </summary>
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
