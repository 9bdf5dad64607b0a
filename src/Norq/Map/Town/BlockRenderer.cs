using System;
using Engine;
using Engine.Rendering.Universal;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Colours cells on the ground: free cells, and blocks of cells that scripts add. The cells are drawn as a decal, with one texel per cell.
/// </summary>
[Stored]
public abstract partial class BlockRenderer : Engine.Behaviour
{
    public const int MAX_BLOCKS = 128;
    /// <summary>Values of a texel's green channel for cells of valid and invalid blocks. Cells without a block have 0.</summary>
    const byte VALID = 255, INVALID = 10;

    static readonly int s_center = Shader.PropertyToID("_Center"), s_offset = Shader.PropertyToID("_Offset");

    /// <summary>The texel of a cell: its red and its green channel.</summary>
    protected struct Texel
    {
        /// <summary>255 if the cell is free.</summary>
        public byte free;
        public byte block;
    }

    readonly HandlePool<BlockRenderer> _handles = new();
    /// <summary>Indexed by handle. Blocks that were removed keep their values until their slot is reused.</summary>
    readonly (RectInt Area, bool IsValid)[] _blocks = new (RectInt, bool)[MAX_BLOCKS];
    Material? _material;
    DecalProjector? _projector;
    Texture2D? _mask;
    Vector2Int _position, _size;
    float _step;
    /// <summary>The value of <see cref="Ground"/> when the texture was last painted.</summary>
    object? _painted;
    /// <summary>Whether the painted area or the blocks have changed since the texture was last painted.</summary>
    bool _isChanged;

    /// <param name="size">Size of the painted area on the ground, in cells.</param>
    /// <param name="step">Side length of a cell.</param>
    public void Initialize(Vector2Int size, float step)
    {
        Clear();
        // The size can be 0 if it was calculated for a camera that sees the horizon, but a texture needs at least one texel.
        _mask = new Texture2D(Math.Max(size.x, 1), Math.Max(size.y, 1), GpuFormat.RG8) { name = "Blocks", filter = GpuFilter.Point, wrap = GpuWrap.Clamp };
        _size = size;
        _step = step;
        _isChanged = true;
        // The decal is on the ground's layer, because the ground is sometimes drawn by a camera that draws no other layer.
        var holder = new SceneObject("[TerrainBlockRenderer Projector]") { layer = GameLayers.TERRAIN };
        holder.transform.SetParent(Framework.DefaultTransform, false);
        _projector = holder.AddComponent<DecalProjector>();
        _projector.size = Vector3.zero;
        _projector.pivot = Vector3.zero;
        _projector.material = _material;
        Show(isActiveAndEnabled);
    }

    public void SetMaterial(Material? material)
    {
        _material = material;
        if (_projector != null) _projector!.material = material;
    }

    /// <param name="position">The cell with the lowest x and z in the painted area.</param>
    public void SetPosition(Vector2Int position, float depth)
    {
        _position = position;
        _isChanged = true;
        if (_projector == null) return;
        Vector2 center = Center;
        _projector!.transform.position = new Vector3(center.x, depth * 0.5f, center.y);
        _projector.size = new Vector3(_step * _size.x, depth + 0.3f, _step * _size.y);
    }

    /// <param name="lb">The cell with the lowest x and z in the block.</param>
    public Handle CreateBlock(Vector2Int lb, Vector2Int size, bool validate)
    {
        _isChanged = true;
        Handle<BlockRenderer> handle = _handles.Create();
        if (handle.Index < MAX_BLOCKS) _blocks[handle.Index] = (new RectInt(lb.x, lb.y, size.x, size.y), validate);
        else Log.Warning(nameof(BlockRenderer), $"Block count exceeds the maximum limit: {MAX_BLOCKS}");
        return handle;
    }

    public void RemoveBlock(Handle handle) => _isChanged |= _handles.Free(new Handle<BlockRenderer>(handle.Index, handle.Version));

    public void RemoveAllBlocks()
    {
        _handles.FreeAll();
        _isChanged = true;
    }

    public void Clear()
    {
        if (_projector != null) Object.Destroy(_projector!.sceneObject);
        Object.Destroy(_mask);
        _projector = null;
        _mask = null;
        _handles.FreeAll();
    }

    /// <summary>
    /// Defines which cells are free. After each change, this has to be a new object, because only references are compared.
    /// While it is null, the texture isn't updated.
    /// </summary>
    protected abstract object? Ground { get; }

    /// <summary>Marks the free cells in a rectangle of cells. The texels contain the rectangle row by row.</summary>
    protected abstract void MarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels);

    protected override void OnEnable() => Show(true);
    protected override void OnDisable() => Show(false);

    protected override void OnUpdate()
    {
        if (_mask == null || Ground is not { } ground) return;
        if (_isChanged || ground != _painted)
        {
            Paint();
            _mask!.Upload();
            _painted = ground;
            _isChanged = false;
        }
        if (_material == null) return;
        Vector2 center = Center;
        _material!.mainTexture = _mask;
        _material.SetVector(s_center, new Vector4(center.x, 0, center.y, 1));
        _material.SetVector(s_offset, new Vector4(_position.x, _position.y, _size.x, _size.y) * _step);
    }

    /// <summary>Releases the texture and the decal when the component is destroyed, even if its object was never active.</summary>
    protected override void ForgetOthers()
    {
        base.ForgetOthers();
        Clear();
    }

    void Show(bool isShown)
    {
        if (_projector != null) _projector.enabled = isShown;
    }

    Vector2 Center => new Vector2(_position.x + _size.x / 2, _position.y + _size.y / 2) * _step;

    internal void Paint()
    {
        Span<Texel> texels = _mask!.GetPixels<Texel>();
        texels.Clear();
        MarkFree(_position, _size, texels);
        for (int i = 0; i < Math.Min(_handles.Capacity, MAX_BLOCKS); i++)
        {
            if ((_handles.GetVersion(i) & 1) == 0) continue;
            (RectInt area, bool isValid) = _blocks[i];
            int left = Math.Max(area.x - _position.x, 0), right = Math.Min(area.x + area.width - _position.x, _size.x);
            int low = Math.Max(area.y - _position.y, 0), high = Math.Min(area.y + area.height - _position.y, _size.y);
            for (int row = low; row < high; row++)
                for (int column = left; column < right; column++) texels[column + row * _size.x].block = isValid ? VALID : INVALID;
        }
    }
}
