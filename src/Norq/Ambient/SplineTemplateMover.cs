using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

public enum SplineMoveMode
{
    Once, Loop, PingPong,
}

/// <summary>Moves copies of templates along the spline on the same object. Copies that rest between two runs are hidden.</summary>
[Stored, Requires(typeof(SplineContainer))]
public sealed partial class SplineTemplateMover : Behaviour
{
    [Stored]
    public partial class TemplateItem
    {
        public SceneObject? template;
        /// <summary>Minimum and maximum speed of a copy.</summary>
        public Vector2 speed;
        public Vector2Int count;
        /// <summary>Minimum and maximum seconds of rest after each run.</summary>
        public Vector2 spawnCD;
        /// <summary>Only y is used: the height above the path.</summary>
        public Vector3 offset;
    }

    sealed class RuntimeItem
    {
        public required SceneObject instance;
        public required float speed, cd;
        /// <summary>Offset from the path: to the right, up and forward.</summary>
        public required Vector3 offset;
        public float t;
        /// <summary>Time on the path in seconds, from which the progress is calculated; negative until the object starts.</summary>
        public float elapsedTime;
        /// <summary>Seconds left of the current rest.</summary>
        public float inCD;
    }

    public bool playOnAwake = true;
    public SplineMoveMode moveMode = SplineMoveMode.Loop;
    /// <summary>Maximum random distance from the path, sideways and forward. Ignored with <see cref="spawnFromStart"/>.</summary>
    public float roadRadius = 0.5f;
    /// <summary>
    /// Whether copies start at the beginning of the path, <see cref="spawnInterval"/> seconds apart.
    /// Otherwise, they all start immediately, at random positions on the path.
    /// </summary>
    public bool spawnFromStart;
    public float spawnInterval = 0.5f;
    public List<TemplateItem> templateItems = [];

    readonly struct Path(SplineContainer container) : IPath
    {
        public Vector3 EvaluateTangent(float t) => container.EvaluateTangent(t);
        public Vector3 EvaluateUpVector(float t) => container.EvaluateUpVector(t);
    }

    readonly List<RuntimeItem> _runtimeItems = [];
    SplineContainer? _spline;

    protected override void OnEnable()
    {
        _spline = GetComponent<SplineContainer>();
        if (playOnAwake && _spline is { Splines.Length: > 0 }) Spawn(_spline.CalculateLength());
    }

    protected override void OnDisable()
    {
        foreach (RuntimeItem item in _runtimeItems) Destroy(item.instance);
        _runtimeItems.Clear();
    }

    /// <summary>Creates the copies of the templates. Omits copies whose random speed is 0 or negative.</summary>
    void Spawn(float length)
    {
        if (!(length > 0)) return;
        float stagger = 0;
        foreach (TemplateItem entry in templateItems)
        {
            if (entry.template == null) continue;
            for (int left = AuthoredCount.Limit(MainRandom.Range(entry.count.x, entry.count.y), this); left > 0; left--)
            {
                float speed = MainRandom.Range(entry.speed.x, entry.speed.y);
                float rest = MainRandom.Range(entry.spawnCD.x, entry.spawnCD.y);
                float t = 0, elapsed = -stagger;
                Vector2 aside = default;
                if (spawnFromStart) stagger += spawnInterval;
                else
                {
                    aside = MainRandom.InDisc() * roadRadius;
                    t = MainRandom.Range(0f, 1f);
                    elapsed = t * SplineRide.GetDuration(moveMode, length, speed);
                }
                if (!(speed > 0)) continue;
                SceneObject copy = Instantiate(entry.template!, transform)!;
                copy.flags = ObjectFlags.NotSaved; // each mover creates its own copies when it is enabled
                var item = new RuntimeItem
                {
                    instance = copy, speed = speed, cd = rest,
                    offset = new Vector3(aside.x, entry.offset.y, aside.y), t = t, elapsedTime = elapsed,
                };
                _runtimeItems.Add(item);
                Place(item, length);
            }
        }
    }

    protected override void OnUpdate()
    {
        if (_runtimeItems.Count == 0 || _spline is not { Splines.Length: > 0 }) return;
        float length = _spline.CalculateLength();
        foreach (RuntimeItem item in _runtimeItems)
            if (item.instance != null) Advance(item, length);
    }

    void Advance(RuntimeItem item, float length)
    {
        if (IsWaiting(item))
        {
            item.instance.SetActive(false);
            return;
        }
        item.instance.SetActive(true);
        float duration = SplineRide.GetDuration(moveMode, length, item.speed);
        item.t = SplineRide.Advance(moveMode, duration, ref item.elapsedTime, Time.deltaTime, out bool hasEnded);
        Place(item, length);
        if (!hasEnded) return;
        item.inCD = item.cd;
        if (moveMode == SplineMoveMode.Once) item.elapsedTime = 0;
    }

    /// <summary>Whether the object hasn't started yet, or rests after a run.</summary>
    bool IsWaiting(RuntimeItem item)
    {
        if (item.elapsedTime < 0)
        {
            item.elapsedTime += Time.deltaTime;
            if (item.elapsedTime < 0) return true;
            item.t = item.elapsedTime = 0;
        }
        return item.inCD > 0 && (item.inCD -= Time.deltaTime) > 0;
    }

    void Place(RuntimeItem item, float length)
    {
        Quaternion rotation = SplineRide.Look(new Path(_spline!), item.t, _spline!.EvaluateTangent(item.t));
        bool isOnWayBack = moveMode == SplineMoveMode.PingPong
            && SplineRide.IsOnWayBack(item.elapsedTime, SplineRide.GetDuration(moveMode, length, item.speed));
        if (isOnWayBack) rotation *= SplineRide.BACK;
        item.instance.transform.SetPositionAndRotation(_spline!.EvaluatePosition(item.t) + rotation * item.offset, rotation);
    }
}
