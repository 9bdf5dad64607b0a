using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>
/// Draws a ribbon behind a moving object. Only the newest point of the ribbon moves with the object. The others keep their positions, see
/// <see cref="space"/>.
/// </summary>
[Stored]
public sealed partial class FixedPosTrailRenderer : Behaviour
{
    public enum Timescale { Normal, Unscaled }

    /// <summary>Whether the ribbon's flat side faces each camera, or keeps the rotation that the object had at each point.</summary>
    public enum TrailAlignment { View, Local }

    /// <summary>Lower limit for times and lengths, to avoid divisions by zero.</summary>
    const float SMALLEST = 0.00001f;

    /// <summary>All enabled trails.</summary>
    static readonly List<FixedPosTrailRenderer> s_trails = [];

    /// <summary>Whether points keep their positions in the world or relative to the parent.</summary>
    public Space space;
    public Timescale timescale;
    public TrailAlignment alignment;
    /// <summary>Half the width of the ribbon, before it is multiplied by the factors below and the object's scale.</summary>
    public float thickness = 0.1f;
    /// <summary>Number of segments between two points; 1 connects them by a straight line.</summary>
    public int smoothness = 1;

    // Factors for thickness and colour: along the ribbon from the newest point to the oldest, and over the lifetime of each point.
    public AnimationCurve thicknessOverLenght = AnimationCurve.Constant(0, 1, 1);
    public Gradient colorOverLenght = new();
    public AnimationCurve thicknessOverTime = AnimationCurve.Constant(0, 1, 1);
    public Gradient colorOverTime = new();

    // Factors for the whole ribbon, and their change per second once it has existed for beginModifyTime seconds.
    public float beginModifyTime, globalInitialThickness = 1, globalModifyThicknessSpeed, globalInitialAlpha = 1, globalModifyAlphaSpeed;

    public bool emit = true;
    public float initialThickness = 1;
    public Color initialColor = Color.white;
    /// <summary>Minimum seconds between two new points, and minimum distance that the object must move between them.</summary>
    public float timeInterval = 0.025f, minDistance = 0.025f;
    /// <summary>Seconds that a point lives.</summary>
    public float time = 2;

    /// <summary>The ribbon is drawn once with each material.</summary>
    public Material?[] materials = [null];
    public ShadowCastingMode castShadows = ShadowCastingMode.On;
    public bool receiveShadows = true;
    /// <summary>Has no effect, because there are no light probes. The field only exists because assets contain it.</summary>
    public bool useLightProbes = true;
    /// <summary>
    /// Texture coordinates: u increases by uvFactor per unit of length along the ribbon. v is 0 at one edge of the ribbon, and
    /// uvWidthFactor at the other.
    /// </summary>
    public float uvFactor = 1, uvWidthFactor = 1;

    /// <summary>The points of the ribbon, oldest first.</summary>
    readonly List<Point> _points = [];
    Mesh? _mesh;
    /// <summary>Seconds since the last new point.</summary>
    float _accumTime;
    /// <summary>Seconds for which the ribbon has been longer than a single segment.</summary>
    float _lifeTime;

    /// <summary>Called when the points were updated, once per frame.</summary>
    public event Action? onUpdatePoints;

    /// <summary>The mesh as it was built for the last camera.</summary>
    public Mesh? mesh => _mesh;
    internal ReadOnlySpan<Point> points => CollectionsMarshal.AsSpan(_points);

    public void Clear()
    {
        _points.Clear();
        _lifeTime = 0;
    }

    protected override void OnEnable()
    {
        if (_mesh == null) _mesh = new Mesh { name = "ribbon" };
        if (s_trails.Count == 0) RenderPipeline.cameraBeginning.Add(DrawAll);
        s_trails.Add(this);
    }

    protected override void OnDisable()
    {
        s_trails.Remove(this);
        if (s_trails.Count == 0) RenderPipeline.cameraBeginning.Remove(DrawAll);
        _mesh!.Resize(0);
        Clear();
    }

    protected override void OnDestroy() => DestroyNow(_mesh);

    protected override void OnLateUpdate()
    {
        float seconds = timescale == Timescale.Unscaled ? Time.unscaledDeltaTime : Time.deltaTime;
        EmissionStep(seconds);
        SnapLastPointToTransform();
        UpdatePointsLifecycle(seconds);
        _lifeTime = _mesh!.vertexCount > 4 ? _lifeTime + seconds : 0;
        onUpdatePoints?.Invoke();
    }

    Vector3 position => space == Space.Self ? transform.localPosition : transform.position;

    void EmissionStep(float seconds)
    {
        _accumTime += seconds;
        if (!(_accumTime >= timeInterval) || !emit) return;
        // The newest point moves with the object, so the distance is measured from the one before it.
        if (_points.Count >= 2 && Vector3.Distance(position, _points[^2].position) < minDistance) return;
        _points.Add(new Point { color = initialColor, thickness = initialThickness, life = MathF.Max(time, SMALLEST) });
        _accumTime = 0;
    }

    void SnapLastPointToTransform()
    {
        if (_points.Count == 0) return;
        ref Point last = ref CollectionsMarshal.AsSpan(_points)[^1];
        last.position = position;
        last.tangent = transform.right;
        last.normal = transform.forward;
        last.travelLength = _points.Count > 1 ? _points[^2].travelLength + Vector3.Distance(_points[^2].position, last.position) : 0;
    }

    /// <summary>
    /// Removes expired points. With a smooth curve, a point is kept until the next two have expired, too, because the curve between those
    /// two depends on it.
    /// </summary>
    void UpdatePointsLifecycle(float seconds)
    {
        for (int i = _points.Count - 1; i >= 0; i--)
        {
            Span<Point> all = CollectionsMarshal.AsSpan(_points);
            all[i].life -= seconds;
            int newest = all.Length - 1;
            if (all[i].life <= 0
                && (smoothness < 2 || all[Math.Min(i + 1, newest)].life <= 0 && all[Math.Min(i + 2, newest)].life <= 0))
            {
                _points.RemoveAt(i);
            }
        }
    }

    static void DrawAll(Camera camera)
    {
        foreach (FixedPosTrailRenderer trail in s_trails)
            if ((camera.cullingMask >> trail.sceneObject.layer & 1) != 0) trail.Draw(camera);
    }

    void Draw(Camera camera)
    {
        UpdateTrailMesh(camera);
        if (_mesh!.vertexCount == 0) return;
        Transform? parent = space == Space.Self ? transform.parent : null;
        Matrix4x4 matrix = parent != null ? parent.localToWorldMatrix : Matrix4x4.identity;
        foreach (Material? material in materials)
            if (material != null)
                Graphics.DrawMesh(_mesh, matrix, material, sceneObject.layer, camera, shadows: castShadows, receiveShadows: receiveShadows);
    }
}
