using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Draws fog over the parts of the map that the player hasn't revealed. Revealers lift the fog around their positions.</summary>
[Stored]
public sealed partial class TerrainWarMaskRenderer : Engine.Behaviour
{
    /// <summary>
    /// An area in which the fog is lifted, from <see cref="CreateRevealer(Vector3, float)"/> until <see cref="RemoveRevealer"/>.
    /// </summary>
    public sealed class Revealer
    {
        /// <summary>x and z, followed by the radius and -1 for a circle, or by the width and depth of a rectangle.</summary>
        internal Vector4 data;

        public Revealer(Vector3 translation, float radius) => data = new Vector4(translation.x, translation.z, radius, -1);
        public Revealer(Vector3 translation, Vector2 size) => data = new Vector4(translation.x, translation.z, size.x, size.y);

        public Vector3 Translation
        {
            set
            {
                data.x = value.x;
                data.y = value.z;
            }
        }

        public float Radius
        {
            set
            {
                data.z = value;
                data.w = -1;
            }
        }

        public Vector2 Size
        {
            set
            {
                data.z = value.x;
                data.w = value.y;
            }
        }
    }

    /// <summary>Positions whose texel is above this value count as visible.</summary>
    const int VISIBLE = 200;

    static readonly List<TerrainWarMaskRenderer> s_instances = [];
    static readonly HashSet<Revealer> s_revealers = [];

    /// <summary>Whether the fog looks different over areas that were visible before.</summary>
    public bool accumulateVisibilities;
    public Material? material;
    /// <summary>
    /// Seconds between two checks of the revealers, and seconds that a change takes to blend in. The blend time is limited to the time
    /// between two checks.
    /// </summary>
    public float updateFrequency = 0.25f, textureBlendTime = 0.25f;
    /// <summary>
    /// Width of the mask's texels as a power of 2: 0 for 1 unit, 1 for 2 units. The mask always has 16 to 2048 texels per side.
    /// </summary>
    public int downgrade = 1;
    /// <summary>Added to the x and z of each revealer's position, in world units.</summary>
    public Vector2 offset = new(1.5f, 1.5f);

    /// <summary>The values with which the revealers were last painted.</summary>
    readonly Dictionary<Revealer, Vector4> _lastRevealers = [];
    /// <summary>Permanently revealed areas that aren't painted yet.</summary>
    readonly List<Vector4> _lastImmediateRevealers = [];
    readonly List<Revealer> _removed = [];
    TerrainWarMask? _mask;
    /// <summary>The newest mask, for <see cref="IsVisible"/> while the next one is painted.</summary>
    byte[] _query = [];
    MaskPainting? _painting;
    int _textureSize;
    (byte[] Bytes, Vector2Int Size)? _newBits;
    bool _revealAll, _dirty;

    /// <summary>The first enabled renderer, or null.</summary>
    public static TerrainWarMaskRenderer? Instance => s_instances.Count > 0 ? s_instances[0] : null;

    /// <summary>The longer side of the map in units. The mask is a square with this side length.</summary>
    public int WorldSize { get; private set; }
    public float WorldToTex => _textureSize / (float)WorldSize;

    public static Revealer CreateRevealer(Vector3 translation, float radius) => Register(new Revealer(translation, radius));
    public static Revealer CreateRevealer(Vector3 translation, Vector2 size) => Register(new Revealer(translation, size));

    public static void RemoveRevealer(Revealer? revealer)
    {
        if (revealer is not null) s_revealers.Remove(revealer);
    }

    /// <summary>
    /// Removes all revealers. Called when the scripts that created them are gone, because destroying a renderer doesn't remove revealers.
    /// </summary>
    internal static void ClearRevealers() => s_revealers.Clear();

    /// <summary>
    /// Creates a new mask, which replaces any previous one. Areas that were revealed with <see cref="Reveal(Vector3, float)"/> but not
    /// painted yet aren't lost: they will be painted into the new mask.
    /// </summary>
    /// <param name="bits">The cells are stretched to the whole square mask, so they should cover a square, too.</param>
    public void Init(Vector2 size, TerrainWarMaskInitializer? bits)
    {
        ClearMask();
        WorldSize = Numbers.ToInt32(MathF.Max(MathF.Ceiling(size.x), MathF.Ceiling(size.y)));
        _textureSize = Math.Clamp(downgrade < 1 ? WorldSize << -downgrade : WorldSize >> downgrade, 16, 2048);
        SetCrossFade(1, 1, 0);
        _mask = new TerrainWarMask(_textureSize, WorldToTex);
        if (bits is not null)
        {
            (byte[] bytes, Vector2Int cells) = Read(bits);
            _mask.Initialize(bytes, cells);
        }
        _texture0 = MakeTexture(_mask.smoothed);
        _texture1 = MakeTexture(_mask.smoothed);
        _accumulateTexture = MakeTexture(_mask.smoothed);
        _query = [.. _mask.newest];
        _painting = new MaskPainting(FindChanges, Show);
    }

    /// <summary>Replaces the permanently revealed areas of the mask with the cells of <paramref name="bits"/>.</summary>
    public void UpdateBuffer(TerrainWarMaskInitializer bits)
    {
        if (_painting is null) return;
        _newBits = Read(bits);
        _painting.CheckNextFrame();
    }

    /// <summary>Removes the mask, but not the revealers.</summary>
    public void Clear()
    {
        // Areas that were revealed while there was no mask are kept for the next mask.
        if (_painting is not null) _lastImmediateRevealers.Clear();
        ClearMask();
    }

    void ClearMask()
    {
        _painting?.Stop();
        ClearTextures();
        _lastRevealers.Clear();
        _painting = null;
        _mask = null;
        _newBits = null;
        WorldSize = 0;
        _textureSize = 0;
        _revealAll = false;
        _dirty = false;
    }

    /// <summary>Lifts the fog permanently.</summary>
    public void Reveal(Vector3 translation, float radius) => _lastImmediateRevealers.Add(new Revealer(translation, radius).data);
    public void Reveal(Vector3 translation, Vector2 size) => _lastImmediateRevealers.Add(new Revealer(translation, size).data);

    public void SetRevealFlag(bool isRevealAll)
    {
        if (isRevealAll == _revealAll) return;
        _revealAll = isRevealAll;
        _dirty = true;
    }

    /// <summary>Checks as soon as possible whether revealers have changed, without waiting for the next regular check.</summary>
    public void ForceUpdate() => _painting?.CheckNextFrame();

    public bool IsVisible(Vector3 position)
    {
        if (_revealAll) return true;
        float x = MathF.Floor(position.x * _textureSize / WorldSize), z = MathF.Floor(position.z * _textureSize / WorldSize);
        return x >= 0 && z >= 0 && x < _textureSize && z < _textureSize && _query[(int)x + (int)z * _textureSize] > VISIBLE;
    }

    protected override void OnEnable()
    {
        s_instances.Add(this);
        TerrainWarMaskRendererFeature.Use();
    }

    protected override void OnDisable() => s_instances.Remove(this);
    protected override void OnDestroy() => Clear();

    protected override void OnUpdate()
    {
        if (material != null) _painting?.Advance(updateFrequency, textureBlendTime);
    }

    /// <summary>
    /// Collects what has changed since the mask was last painted. Returns the method that paints the changes, or null if there are none.
    /// </summary>
    Action? FindChanges()
    {
        TerrainWarMask mask = _mask!;
        if (_newBits is not null)
        {
            mask.cells = _newBits;
            mask.paintsAll = true;
            _newBits = null;
        }
        if (_dirty)
        {
            _lastRevealers.Clear();
            mask.paintsAll = true;
            _dirty = false;
        }
        if (!_revealAll) FindRevealers(mask);
        foreach (Vector4 entry in _lastImmediateRevealers) mask.permanent.Add(Shift(entry));
        _lastImmediateRevealers.Clear();
        if (mask.hasChanges) return _revealAll ? mask.RevealAll : mask.Paint;
        mask.unchanged.Clear();
        return null;
    }

    /// <summary>Tells the mask which revealers were added, changed or removed.</summary>
    void FindRevealers(TerrainWarMask mask)
    {
        foreach (Revealer revealer in s_revealers)
        {
            bool isKnown = _lastRevealers.TryGetValue(revealer, out Vector4 last);
            if (isKnown && last.Equals(revealer.data))
            {
                // Unchanged revealers have to be painted again if they overlap an area that gets hidden.
                mask.unchanged.Add(Shift(last));
                continue;
            }
            if (isKnown) mask.removed.Add(Shift(last));
            mask.revealed.Add(Shift(revealer.data));
            _lastRevealers[revealer] = revealer.data;
        }
        if (_lastRevealers.Count == s_revealers.Count) return;
        foreach (Revealer revealer in _lastRevealers.Keys)
            if (!s_revealers.Contains(revealer)) _removed.Add(revealer);
        foreach (Revealer revealer in _removed)
        {
            _lastRevealers.Remove(revealer, out Vector4 last);
            mask.removed.Add(Shift(last));
        }
        _removed.Clear();
    }

    Vector4 Shift(Vector4 entry) => new(entry.x + offset.x, entry.y + offset.y, entry.z, entry.w);

    static (byte[] Bytes, Vector2Int Size) Read(TerrainWarMaskInitializer bits)
    {
        using NativeArray<byte> buffer = bits.ToBuffer(Allocator.Temporary);
        return (buffer.AsSpan().ToArray(), bits.Size);
    }

    static Revealer Register(Revealer revealer)
    {
        s_revealers.Add(revealer);
        return revealer;
    }
}
