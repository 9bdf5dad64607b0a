using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>Graphics whose tint is on its way to another colour. It follows the real clock, so that a paused game still answers.</summary>
struct TintFade
{
    static readonly List<TintFade> s_running = [];

    Graphic _graphic;
    Color _from, _to;
    float _seconds, _passed;

    public static void Start(Graphic? graphic, Color target, float seconds)
    {
        if (graphic == null) return;
        for (int i = s_running.Count - 1; i >= 0; i--)
            if (ReferenceEquals(s_running[i]._graphic, graphic)) s_running.RemoveAt(i);
        if (graphic.tint.Equals(target)) return;
        if (seconds > 0) s_running.Add(new TintFade { _graphic = graphic, _from = graphic.tint, _to = target, _seconds = seconds });
        else graphic.tint = target;
    }

    public static void AdvanceAll()
    {
        for (int i = s_running.Count - 1; i >= 0; i--)
        {
            ref TintFade fade = ref CollectionsMarshal.AsSpan(s_running)[i];
            fade._passed += Time.unscaledDeltaTime;
            float left = 1 - Maths.Clamp01(fade._passed / fade._seconds);
            if (fade._graphic != null) fade._graphic.tint = Color.Lerp(fade._from, fade._to, 1 - left * left);
            if (left <= 0 || fade._graphic == null) s_running.RemoveAt(i);
        }
    }

    public static void Reset() => s_running.Clear();
}
