using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using Engine;
using Engine.UI;
using Text;

/// <summary>Writes a tween's current value to its target.</summary>
delegate void TweenWriter(TweenDescr tween, Vector3 value);

/// <summary>For each kind of change: how a tween reads its start value from the target, and how it writes the value of each step.</summary>
static class TweenSteps
{
    delegate Vector3 Reader(TweenDescr tween);

    /// <summary>
    /// The Euler angles that single-axis tweens have set, because a transform may return others for the same rotation.
    /// Only valid while the transform still has the stored rotation.
    /// </summary>
    static readonly ConditionalWeakTable<Transform, StrongBox<(Vector3 angles, Quaternion rotation)>> s_rotated = [];

    static readonly (TweenStep? start, TweenStep? step, TweenWriter? write)[] s_all =
        new (TweenStep?, TweenStep?, TweenWriter?)[Enum.GetValues<TweenChange>().Length];

    /// <summary>Advances a tween that lets its target follow another transform.</summary>
    public static readonly TweenStep follow = static () =>
    {
        TweenDescr tween = TweenDescr.current;
        if (tween._optional!.toTrans is { isDestroyed: false } target)
            tween._optional.follow.Advance(tween.trans!, target, offset: tween.to, TweenDescr.dt);
    };

    static TweenSteps()
    {
        AddVector(TweenChange.MOVE, TweenChange.MOVE_X, static t => t.trans!.position, static (t, v) => t.trans!.position = v);
        AddVector(TweenChange.MOVE_LOCAL, TweenChange.MOVE_LOCAL_X,
            static t => t.trans!.localPosition,
            static (t, v) => t.trans!.localPosition = v);
        AddVector(TweenChange.SCALE, TweenChange.SCALE_X, static t => t.trans!.localScale, static (t, v) => t.trans!.localScale = v);
        AddVector(TweenChange.CANVAS_MOVE, TweenChange.CANVAS_MOVE_X,
            static t => t.rectTransform!.anchoredPosition3D,
            static (t, v) => t.rectTransform!.anchoredPosition3D = v);
        Add(TweenChange.CANVAS_SCALE, static t => t.rectTransform!.localScale, static (t, v) => t.rectTransform!.localScale = v);
        Add(TweenChange.CANVAS_SIZEDELTA,
            static t => t.rectTransform!.sizeDelta.xy(),
            static (t, v) => t.rectTransform!.sizeDelta = v.xy());
        AddRotations();
        AddPaths();
        AddColors();
        AddRects();

        // These two kinds of tweens only pass their values to callbacks, and change nothing themselves.
        Add(TweenChange.CALLBACK, null, static (_, _) => { });
        Add(TweenChange.VALUE3, null, static (_, _) => { });
        s_all[(int)TweenChange.DELAYED_SOUND] = (static () => TweenDescr.current.hasExtraOnCompletes = true, null, null);
        Add(TweenChange.CANVAS_PLAYSPRITE, static t =>
        {
            t.uiImage = t.rectTransform!.GetComponent<Image>();
            return default;
        }, static (t, v) =>
        {
            if (t.uiImage != null && t.sprites is { Length: > 0 } sprites)
                t.uiImage.sprite = sprites[Math.Clamp((int)v.x, 0, sprites.Length - 1)];
        });
    }

    public static (TweenStep? start, TweenStep? step, TweenWriter? write) Of(TweenChange change) => s_all[(int)change];

    /// <param name="read">Reads the start value from the target. Null for tweens whose start value doesn't come from the target.</param>
    static void Add(TweenChange change, Reader? read, TweenWriter write)
    {
        TweenStep? start = read == null ? null : () => TweenDescr.current.from = read(TweenDescr.current);
        s_all[(int)change] = (start, () => write(TweenDescr.current, TweenDescr.current.Ease(TweenDescr.current.ratioPassed)), write);
    }

    /// <summary>Registers four kinds of tweens for a vector property: one for the whole vector, and one each for x, y and z.</summary>
    static void AddVector(TweenChange whole, TweenChange first, Reader read, TweenWriter write)
    {
        Add(whole, read, write);
        for (int i = 0; i < 3; i++)
        {
            int axis = i;
            Add(first + axis, t => new Vector3(read(t).At(axis), 0, 0), (t, v) => write(t, read(t).With(axis, v.x)));
        }
    }

    static void AddRotations()
    {
        Add(TweenChange.ROTATE, static t => Start(t, t.trans!.eulerAngles), static (t, v) => t.trans!.rotation = Quaternion.Euler(v));
        Add(TweenChange.ROTATE_LOCAL,
            static t => Start(t, t.trans!.localEulerAngles),
            static (t, v) => t.trans!.localRotation = Quaternion.Euler(v));
        for (int i = 0; i < 3; i++)
        {
            int axis = i;
            Add(TweenChange.ROTATE_X + axis, t =>
            {
                ref (Vector3 angles, Quaternion rotation) last = ref s_rotated.GetOrCreateValue(t.trans!).Value;
                // Compared exactly, so that even tiny rotations by other code in each frame are noticed.
                if (!last.rotation.Equals(t.trans!.rotation)) last.angles = t.trans.eulerAngles;
                float angle = Maths.Repeat(last.angles.At(axis), 360);
                t.to.x = Nearer(angle, t.to.x);
                return new Vector3(angle, 0, 0);
            }, (t, v) =>
            {
                ref (Vector3 angles, Quaternion rotation) last = ref s_rotated.GetOrCreateValue(t.trans!).Value;
                last.angles = last.angles.With(axis, v.x);
                t.trans!.rotation = Quaternion.Euler(last.angles);
                last.rotation = t.trans.rotation;
            });
        }
        AddRotationAround(TweenChange.ROTATE_AROUND, static t => t.trans!, isLocal: false);
        AddRotationAround(TweenChange.ROTATE_AROUND_LOCAL, static t => t.trans!, isLocal: true);
        AddRotationAround(TweenChange.CANVAS_ROTATEAROUND, static t => t.rectTransform!, isLocal: false);
        AddRotationAround(TweenChange.CANVAS_ROTATEAROUND_LOCAL, static t => t.rectTransform!, isLocal: true);

        static Vector3 Start(TweenDescr t, Vector3 angles)
        {
            // Two sets of Euler angles describe the same rotation.
            // An upside-down object starts from the set that is nearer to the end angles. Otherwise, it would tumble.
            Vector3 same = new((540 - angles.x) % 360, (angles.y + 180) % 360, (angles.z + 180) % 360);
            bool isUpsideDown = angles.z is > 90 and < 270;
            if (isUpsideDown && Difference(same).sqrMagnitude < Difference(angles).sqrMagnitude) angles = same;
            t.to = new Vector3(Nearer(angles.x, t.to.x), Nearer(angles.y, t.to.y), Nearer(angles.z, t.to.z));
            return angles;

            Vector3 Difference(Vector3 from) =>
                new(Maths.DeltaAngle(from.x, t.to.x), Maths.DeltaAngle(from.y, t.to.y), Maths.DeltaAngle(from.z, t.to.z));
        }

        // To avoid detours, moves the end angle by a full turn towards the start angle if they are half a turn or more apart.
        static float Nearer(float from, float to)
        {
            // Slightly below 180. Otherwise, rounding errors could decide in which direction an object rotates by half a turn.
            const float HALF = 179.99f;
            return MathF.Abs(to - from) < HALF ? to : to - MathF.CopySign(360, to - from);
        }
    }

    /// <summary>
    /// Registers tweens that rotate an object about an axis through one of its points.
    /// Each step adds the change of the angle since the last step.
    /// </summary>
    static void AddRotationAround(TweenChange change, Func<TweenDescr, Transform> find, bool isLocal) => Add(change, static t =>
    {
        t.lastVal = 0;
        return default;
    }, (t, v) =>
    {
        Transform target = find(t);
        TweenOptional options = t._optional!;
        // Calculates the position in the parent's space. In world space it would be wrong if a parent is mirrored or has a scale of 0.
        Vector3 arm = Vector3.Scale(target.localScale, options.point), point = target.localRotation * arm;
        target.Rotate(options.axis, v.x - t.lastVal, isLocal ? Space.Self : Space.World);
        target.localPosition += point - target.localRotation * arm;
        t.lastVal = v.x;
    });

    static void AddPaths()
    {
        AddPath(TweenChange.MOVE_CURVED, static t => t._optional!.path!, isLocal: false);
        AddPath(TweenChange.MOVE_CURVED_LOCAL, static t => t._optional!.path!, isLocal: true);
        AddPath(TweenChange.MOVE_SPLINE, static t => t._optional!.spline!, isLocal: false);
        AddPath(TweenChange.MOVE_SPLINE_LOCAL, static t => t._optional!.spline!, isLocal: true);
        Add(TweenChange.MOVE_TO_TRANSFORM, static t =>
        {
            t.to = t._optional!.toTrans != null ? t._optional.toTrans.position : t.trans!.position;
            return t.trans!.position;
        }, static (t, v) =>
        {
            if (t._optional!.toTrans != null)
            {
                // Calculates the value again, because the target transform may have moved since the last step.
                t.to = t._optional.toTrans.position;
                t.diff = t.to - t.from;
                v = t.Ease(t.ratioPassed);
            }
            t.trans!.position = v;
        });
    }

    static void AddPath(TweenChange change, Func<TweenDescr, TweenPath> find, bool isLocal) => Add(change, null, (t, v) =>
    {
        TweenPath path = find(t);
        Vector3 point = path.GetPoint(v.x);
        if (isLocal) t.trans!.localPosition = point;
        else t.trans!.position = point;
        if (!path.orientToPath) return;
        if (isLocal) t.trans!.localRotation = path.GetRotation(v.x);
        else t.trans!.rotation = path.GetRotation(v.x);
    });

    static void AddColors()
    {
        AddTint(TweenChange.ALPHA, TweenChange.COLOR, Tint.Renderers, static t =>
        {
            t.spriteRen = t.trans!.GetComponent<SpriteRenderer>();
            return t.trans;
        });
        AddTint(TweenChange.CANVAS_ALPHA, TweenChange.CANVAS_COLOR, Tint.Graphics, static t =>
        {
            t.uiImage = t.rectTransform!.GetComponent<Image>();
            t.rawImage = t.rectTransform.GetComponent<RawImage>();
            return t.rectTransform;
        });
        AddTint(TweenChange.TEXT_ALPHA, TweenChange.TEXT_COLOR, Tint.Texts, static t =>
        {
            t.uiText = t.trans!.GetComponent<RichText>();
            return t.trans;
        });
        Add(TweenChange.CANVASGROUP_ALPHA,
            static t => new Vector3(t.trans!.GetComponent<CanvasGroup>()!.alpha, 0, 0),
            static (t, v) => t.trans!.GetComponent<CanvasGroup>()!.alpha = v.x);
        Add(TweenChange.ALPHA_VERTEX, static t =>
        {
            Color32[] colors = t.trans!.GetComponent<MeshFilter>()!.mesh!.colors32;
            return new Vector3(colors.Length > 0 ? colors[0].a / 255f : 1, 0, 0);
        }, static (t, v) => t.trans!.GetComponent<MeshFilter>()!.TakeOwnMesh()!.SetAlpha(v.x));
        Add(TweenChange.CALLBACK_COLOR, null, static (t, v) =>
        {
            if (t.spriteRen == null) return;
            t.spriteRen.color = t.ColorAt(v.x);
            Tint.Sprites.Write(t.trans!, t, v.x);
        });
    }

    static void AddTint(TweenChange alpha, TweenChange color, Tint tint, Func<TweenDescr, Transform> find)
    {
        Add(alpha, t => new Vector3(Start(t).a, 0, 0), (t, v) => tint.WriteAlpha(Target(t), t, v.x));
        Add(color, t =>
        {
            t.setFromColor(Start(t));
            return t.from;
        }, (t, v) => tint.Write(Target(t), t, v.x));

        Color Start(TweenDescr t)
        {
            Transform target = find(t);
            Color own = tint.Read(target);
            Dictionary<Component, Color> below = t._optional!.colorsBelow;
            below.Clear();
            // If the target is transparent and fades in, it counts as a panel that appears as a whole: the components below it start
            // transparent, too, instead of with their own alpha.
            bool appears = own.a <= 0 && (t.type == alpha ? t.to.x : t.to.y) > 0 && t.loopType != TweenType.pingPong;
            if (t.useRecursion && !appears) tint.ReadBelow(target, below);
            if (t.loopType != TweenType.pingPong) return own;
            // If another ping-pong tween is still running, as on a unit that flashes twice in quick succession, the current colour is only
            // temporary. The original colour is that tween's start colour.
            for (TweenDescr other = t.newer; other != t; other = other.newer)
            {
                if (other.type != alpha && other.type != color || other.loopType != TweenType.pingPong || !other.hasInitiliazed) continue;
                own = other.type == alpha ? own with { a = other.from.x } : other.ColorAt(0);
                foreach ((Component part, Color start) in other._optional!.colorsBelow)
                    below[part] = other.type == alpha ? below.GetValueOrDefault(part) with { a = start.a } : start;
            }
            return own;
        }

        Transform Target(TweenDescr t) => tint == Tint.Graphics ? t.rectTransform! : t.trans!;
    }

    static void AddRects()
    {
        Add(TweenChange.GUI_MOVE, static t => Of(t).rect.position.xy(), static (t, v) => Of(t).rect.position = v.xy());
        Add(TweenChange.GUI_MOVE_MARGIN, static t => Of(t).margin.xy(), static (t, v) => Of(t).margin = v.xy());
        Add(TweenChange.GUI_SCALE, static t => Of(t).rect.size.xy(), static (t, v) => Of(t).rect.size = v.xy());
        Add(TweenChange.GUI_ALPHA, static t => new Vector3(Of(t).alpha, 0, 0), static (t, v) => Of(t).alpha = v.x);
        Add(TweenChange.GUI_ROTATE, static t => new Vector3(Of(t).rotation, 0, 0), static (t, v) => Of(t).rotation = v.x);

        static TweenRect Of(TweenDescr t) => t._optional!.rect!;
    }
}
