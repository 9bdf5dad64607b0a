/*
 * Keeps at most one running fade per graphic in a shared table, which Start fills and each
 * AdvanceAll call moves on, dropping fades that are finished or whose graphic is destroyed.
 */
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>Fades a graphic's tint to another colour, in unscaled time, so that widgets also react while the game is paused.</summary>
struct TintFade
{
    static readonly Dictionary<Graphic, TintFade> s_running = [];

    Color _from, _to;
    float _seconds, _elapsed;

    public static void Start(Graphic? graphic, Color target, float seconds)
    {
        if (graphic == null) return;
        // Comes before the comparison, or an old fade would carry a matching tint away again.
        s_running.Remove(graphic);
        if (graphic.tint.Equals(target)) return;
        if (seconds > 0) s_running.Add(graphic, new TintFade { _from = graphic.tint, _to = target, _seconds = seconds });
        else graphic.tint = target;
    }

    public static void AdvanceAll()
    {
        foreach (Graphic graphic in s_running.Keys)
        {
            ref TintFade fade = ref CollectionsMarshal.GetValueRefOrNullRef(s_running, graphic);
            fade._elapsed += Time.unscaledDeltaTime;
            float remaining = 1 - Maths.Clamp01(fade._elapsed / fade._seconds);
            // Slows towards the end: at half the time, 1 - 0.5 * 0.5 = 0.75 of the change is done.
            if (graphic != null) graphic.tint = Color.Lerp(fade._from, fade._to, 1 - remaining * remaining);
            // A Dictionary allows Remove while it is enumerated, but not Add.
            if (remaining <= 0 || graphic == null) s_running.Remove(graphic!);
        }
    }

    public static void Reset() => s_running.Clear();
}
