using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Draws burnt land around its object. The land heals around revealers, and burns again when they are removed.</summary>
[Stored]
public sealed partial class WastelandRenderer : Engine.Behaviour
{
    /// <summary>
    /// Normally, the mask has <see cref="PRECISION"/> texels per unit. When a revealer is removed, its circle shrinks by
    /// <see cref="SHRINK_SPEED"/> units per second. The soft edge of a circle is <see cref="SHRINK_SMOOTHNESS"/> units wide.
    /// </summary>
    const int PRECISION = 4, SHRINK_SPEED = 1, SHRINK_SMOOTHNESS = 1;

    /// <summary>A circle of healed land. X and Z are relative to the lower left corner of the burnt area.</summary>
    /// <param name="Shrink">The time when the circle began to shrink; null if it doesn't shrink.</param>
    record struct LastRevealerData(float X, float Z, float Radius, double? Shrink)
    {
        public readonly float RadiusAt(double now) =>
            Shrink is { } since ? MathF.Max(Radius - (float)(now - since) * SHRINK_SPEED, 0) : Radius;
    }

    static readonly int s_mask = Shader.PropertyToID("_MaskTex01"), s_area = Shader.PropertyToID("_MaskScaleOffset");
    static readonly int s_blend = Shader.PropertyToID("_BlendFactor");

    /// <summary>
    /// Seconds between two checks of the revealers, and seconds that a change takes to blend in. The blend time is limited to the time
    /// between two checks.
    /// </summary>
    public float updateFrequency = 0.5f, textureBlendTime = 0.5f;
    /// <summary>Side length of the burnt area in units, without the object's scale.</summary>
    public int size;
    public Material? material;

    readonly HashSet<WastelandRevealer> _revealers = [];
    readonly Dictionary<WastelandRevealer, LastRevealerData> _lastRevealers = [];
    readonly HashSet<WastelandListener> _listeners = [];
    readonly PropertyBlock _propertyBlock = new();
    WastelandMask? _mask;
    MaskPainting? _painting;
    Texture2D? _texture0;
    Mesh? _mesh;
    double _onEnableTime;
    /// <summary>
    /// Whether the mask has to be painted again. Stays true if a listener throws an exception, so that the next check paints it.
    /// </summary>
    bool _isStale;

    /// <summary>Size of the burnt area in units, including the object's scale.</summary>
    Vector2 Extent => new Vector2(MathF.Abs(transform.lossyScale.x), MathF.Abs(transform.lossyScale.z)) * size;
    Vector2 Corner => transform.position.xz() - Extent / 2;

    public void CreateRevealer(WastelandRevealer revealer) => _revealers.Add(revealer);
    public void RemoveRevealer(WastelandRevealer revealer) => _revealers.Remove(revealer);

    /// <summary>Adds a listener, and notifies it immediately whether the land at its position is healed.</summary>
    public void CreateListener(WastelandListener listener)
    {
        _listeners.Add(listener);
        listener.UpdateState(IsHealed(listener.transform.position, Time.realtimeSinceStartupAsDouble));
    }

    public void RemoveListener(WastelandListener listener) => _listeners.Remove(listener);

    protected override void OnEnable()
    {
        if (material == null) return;
        int side = (int)Math.Clamp((long)size * PRECISION, 8, 256);
        _mask = new WastelandMask(side);
        _texture0 = new Texture2D(side, side, GpuFormat.RG8) { name = "Wasteland" };
        _mesh = MakeMesh(size / 2f);
        _painting = new MaskPainting(FindChanges, () => _texture0.SetPixels<byte>(_mask.pixels));
        _onEnableTime = Time.unscaledTime;
    }

    protected override void OnDisable()
    {
        _painting?.Stop();
        Object.Destroy(_texture0);
        Object.Destroy(_mesh);
        _lastRevealers.Clear();
        _painting = null;
        _mask = null;
        _texture0 = null;
        _mesh = null;
    }

    protected override void OnUpdate()
    {
        if (_painting is null) return;
        // Circles that exist from the start appear immediately. Only later changes blend in.
        bool isBlending = Time.unscaledTime - _onEnableTime > MathF.Max(updateFrequency, textureBlendTime);
        _painting.Advance(updateFrequency, isBlending ? textureBlendTime : 0);
        if (material != null) Draw();
    }

    void Draw()
    {
        Vector2 corner = Corner, extent = Extent;
        _propertyBlock.SetVector(s_area, new Vector4(corner.x, corner.y, extent.x, extent.y));
        _propertyBlock.SetTexture(s_mask, _texture0);
        _propertyBlock.SetFloat(s_blend, _painting!.blend);
        Graphics.DrawMesh(_mesh!, transform.localToWorldMatrix, material!, properties: _propertyBlock,
            shadows: ShadowCastingMode.Off, receiveShadows: false);
    }

    Action? FindChanges()
    {
        double now = Time.realtimeSinceStartupAsDouble;
        _isStale |= FindRemoved(now) | FindChanged();
        if (!_isStale) return null;
        foreach (WastelandListener listener in (WastelandListener[])[.. _listeners])
            listener.UpdateState(IsHealed(listener.transform.position, now));
        if (_mask is not { } mask) return null; // a listener disabled this component
        mask.extent = Extent;
        foreach (LastRevealerData last in _lastRevealers.Values)
        {
            float radius = last.RadiusAt(now);
            mask.circles.Add(new Vector4(last.X, last.Z, MathF.Max(radius - SHRINK_SMOOTHNESS, 0), radius));
        }
        _isStale = false;
        return mask.Paint;
    }

    bool FindRemoved(double now)
    {
        bool hasChanged = false;
        foreach ((WastelandRevealer revealer, LastRevealerData last) in _lastRevealers)
        {
            if (last.Shrink is null && _revealers.Contains(revealer)) continue;
            hasChanged = true;
            if (last.Shrink is null) _lastRevealers[revealer] = last with { Shrink = now };
            else if (last.RadiusAt(now) <= 0)
            {
                _lastRevealers.Remove(revealer);
                break;
            }
        }
        return hasChanged;
    }

    /// <summary>Updates the circles of all revealers. Returns whether any circle is new or has changed.</summary>
    bool FindChanged()
    {
        bool hasChanged = false;
        foreach (WastelandRevealer revealer in _revealers)
        {
            Vector2 at = revealer.transform.position.xz() - Corner;
            var now = new LastRevealerData(at.x, at.y, revealer.radius, null);
            if (_lastRevealers.TryGetValue(revealer, out LastRevealerData last) && last == now) continue;
            _lastRevealers[revealer] = now;
            hasChanged = true;
        }
        return hasChanged;
    }

    bool IsHealed(Vector3 position, double now)
    {
        Vector2 at = position.xz() - Corner;
        foreach (LastRevealerData last in _lastRevealers.Values)
        {
            float radius = last.RadiusAt(now);
            if ((at - new Vector2(last.X, last.Z)).sqrMagnitude < radius * radius) return true;
        }
        return false;
    }

    static Mesh MakeMesh(float half)
    {
        var mesh = new Mesh { name = "Wasteland" };
        mesh.SetVertices([new(-half, 0, -half), new(-half, 0, half), new(half, 0, half), new(half, 0, -half)]);
        mesh.SetNormals([Vector3.up, Vector3.up, Vector3.up, Vector3.up]);
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)[new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
        mesh.SetIndices([0, 1, 2, 0, 2, 3]);
        return mesh;
    }
}
