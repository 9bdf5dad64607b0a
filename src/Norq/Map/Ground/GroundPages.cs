using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// The painted ground as a virtual texture. Squares of the map in view are painted into the pages of an atlas.
/// Another texture, the page table, tells shaders which page covers which square.
/// </summary>
sealed class GroundPages : IDisposable
{
    readonly record struct Chunk(int X, int Z, int Level);

    /// <summary>Quads that are drawn with one material.</summary>
    sealed class Batch
    {
        public Matrix4x4[] matrices = new Matrix4x4[16];
        public Vector4[] values = new Vector4[16];
        public int count;

        public void Add(in Matrix4x4 matrix, Vector4 value)
        {
            if (count == matrices.Length)
            {
                Array.Resize(ref matrices, count * 2);
                Array.Resize(ref values, count * 2);
            }
            matrices[count] = matrix;
            values[count++] = value;
        }
    }

    static readonly int s_onPage = Shader.PropertyToID("_ObjectToVirtualTexture"), s_onGround = Shader.PropertyToID("_UvToWorld"),
        s_onTable = Shader.PropertyToID("_ObjectToTable"), s_address = Shader.PropertyToID("_Address");

    readonly TerrainVirtualTextureData _settings;
    readonly TerrainRuntimeData.TerrainSurface _surface;
    readonly Vector2 _map;
    readonly int _page;
    readonly RenderTexture _color, _normal, _table;
    readonly Material _tableMaterial;
    readonly Mesh _quad = MakeQuad(0);
    readonly PropertyBlock _block = new();
    /// <summary>Quads to draw into the pages, by kind of ground, and quads to draw into the page table.</summary>
    readonly Dictionary<int, Batch> _batches = [];
    readonly Batch _tableQuads = new();
    readonly Matrix4x4[] _identities = new Matrix4x4[Graphics.MAX_INSTANCES];

    readonly LinkedList<Chunk> _recent = [];
    readonly Dictionary<Chunk, (int Page, LinkedListNode<Chunk> Node)> _pages = [];
    readonly Stack<int> _free = [];
    readonly List<Chunk> _waiting = [];
    HashSet<Chunk> _visible = [], _lastVisible = [], _finer = [];
    FrustumPlanes _view;
    float _plane;
    int _level;

    /// <summary>Number of pages that were painted for the last camera.</summary>
    public int painted { get; private set; }

    public GroundPages(Vector2 map, TerrainRuntimeData.TerrainSurface surface, in TerrainVirtualTextureData settings)
    {
        (_map, _surface, _settings) = (map, surface, settings);
        _page = settings.chunkSize + settings.chunkPadding;
        int side = settings.size * _page, cell = settings.minWorldSizePerChunk;
        _color = new RenderTexture(side, side, 0, RenderTextureFormat.ARGB32) { name = "RVT_Color" };
        _normal = new RenderTexture(side, side, 0, RenderTextureFormat.ARGB32, RenderTextureReadWrite.Linear) { name = "RVT_Normal" };
        (int width, int height) = ((int)MathF.Ceiling(map.x / cell), (int)MathF.Ceiling(map.y / cell));
        _table = new RenderTexture(width, height, 0, RenderTextureFormat.ARGB32, RenderTextureReadWrite.Linear)
        {
            name = "RVT_Table", filter = GpuFilter.Point,
        };
        _tableMaterial = new Material(surface.shaderVirtualTextureTable);
        Array.Fill(_identities, Matrix4x4.identity);
        Reset();
    }

    /// <summary>Frees all pages, so that the ground in view is painted again.</summary>
    public void Reset()
    {
        _recent.Clear();
        _pages.Clear();
        _free.Clear();
        _visible.Clear();
        _view = default;
        for (int i = _settings.size * _settings.size - 1; i >= 0; i--) _free.Push(i);
    }

    /// <summary>Makes the pages and the page table available to all shaders.</summary>
    public void Bind()
    {
        int cell = _settings.minWorldSizePerChunk;
        Shader.SetGlobalTexture("_VTTable", _table);
        Shader.SetGlobalTexture("_VTColor", _color);
        Shader.SetGlobalTexture("_VTNormal", _normal);
        Shader.SetGlobalVector("_VTParams", new Vector4(cell, cell, _map.x / cell, _map.y / cell));
        Shader.SetGlobalVector("_VTPage", new Vector4(_page, _settings.chunkPadding / 2, _settings.chunkSize, 1f / _color.width));
    }

    /// <param name="plane">
    /// Ground height to assume when the visible part of the map is calculated. If it is 0, the map's own heights are used.
    /// </param>
    public void Draw(Camera camera, in FrustumPlanes view, float plane)
    {
        painted = 0;
        if (view.Equals(_view) && plane == _plane) return;
        _view = view;
        _plane = plane;
        (_lastVisible, _visible) = (_visible, _lastVisible);
        FindSquares(camera, view, plane);
        if (_visible.IsSubsetOf(_lastVisible)) return;

        _waiting.Clear();
        foreach (Chunk chunk in _visible)
            if (!_pages.TryGetValue(chunk, out (int Page, LinkedListNode<Chunk> Node) known)) _waiting.Add(chunk);
            else
            {
                _recent.Remove(known.Node);
                _recent.AddLast(known.Node);
            }
        FreePages();
        Paint();
        WriteTable();
    }

    /// <summary>
    /// Finds the squares of the map in view. Chooses their level of detail so that the atlas has enough pages for all of them.
    /// </summary>
    void FindSquares(Camera camera, in FrustumPlanes view, float plane)
    {
        QuadTreeNode root = _surface.altitudes.Count > 0 ? _surface.altitudes.GetNode(0) : default;
        (float low, float high) = plane != 0 ? (plane, plane) : (root.minh, MathF.Min(root.maxh, camera.transform.position.y - 1));
        var rect = new Rect(0, 0, _map.x, _map.y);
        if (camera.TryGetVisibleRect(low, out Rect lower) && camera.TryGetVisibleRect(MathF.Max(low, high), out Rect upper))
        {
            Rect both = Rect.MinMaxRect(
                MathF.Min(lower.xMin, upper.xMin), MathF.Min(lower.yMin, upper.yMin),
                MathF.Max(lower.xMax, upper.xMax), MathF.Max(lower.yMax, upper.yMax));
            rect = GeometryUtils.Intersect(rect, both);
        }

        int last = _level, most = (_settings.size - 1) * (_settings.size - 1);
        _visible.Clear();
        if (_settings.maxMipmapLevel < 1) return;
        for (_level = 0; _settings.minWorldSizePerChunk << _level < MathF.Max(_map.x, _map.y);) _level++;
        for (_visible.Add(new Chunk(0, 0, _level)); _level > 0; _level--)
        {
            int finer = _level - 1;
            float w = _settings.minWorldSizePerChunk << finer;
            _finer.Clear();
            foreach (Chunk chunk in _visible)
                for (int i = 0; i < 4; i++)
                {
                    var part = new Chunk(2 * chunk.X + (i & 1), 2 * chunk.Z + (i >> 1), finer);
                    if (!rect.Overlaps(new Rect(part.X * w, part.Z * w, w, w))) continue;
                    var center = new Vector3((part.X + 0.5f) * w, (low + high) / 2, (part.Z + 0.5f) * w);
                    if (!view.IsOutside(new Bounds(center, new Vector3(w, high - low, w)))) _finer.Add(part);
                }
            // The factor 3/4 adds hysteresis. Without it, small camera movements could switch the level back and forth,
            // and repaint the ground each time.
            int limit = finer + 1 >= _settings.maxMipmapLevel ? _settings.size * _settings.size : finer < last ? most * 3 / 4 : most;
            if (_finer.Count > limit) return;
            (_visible, _finer) = (_finer, _visible);
        }
    }

    /// <summary>Frees pages for the squares in <see cref="_waiting"/>: the least recently used ones that are out of view.</summary>
    void FreePages()
    {
        for (LinkedListNode<Chunk>? node = _recent.First; node is not null && _free.Count < _waiting.Count;)
        {
            LinkedListNode<Chunk>? next = node.Next;
            if (!_visible.Contains(node.Value))
            {
                _free.Push(_pages[node.Value].Page);
                _pages.Remove(node.Value);
                _recent.Remove(node);
            }
            node = next;
        }
    }

    /// <summary>Paints pages for visible squares of the map that don't have one yet.</summary>
    void Paint()
    {
        foreach (Chunk chunk in _waiting)
        {
            if (!_free.TryPop(out int page)) break;
            _pages.Add(chunk, (page, _recent.AddLast(chunk)));
            painted++;
            // Each page also contains a narrow border around its square, which prevents visible seams between pages.
            float w = _settings.minWorldSizePerChunk << chunk.Level, border = w * 0.5f * _settings.chunkPadding / _settings.chunkSize;
            var ground = new Rect(chunk.X * w - border, chunk.Z * w - border, w + 2 * border, w + 2 * border);
            int x = page % _settings.size * _page, y = page / _settings.size * _page;
            foreach (QuadTree.Leaf<byte> leaf in _surface.nodes.Search(ground))
            {
                int kind = leaf.userdata;
                if (kind >= _surface.materials.Length || _surface.materials[kind] == null) continue;
                Rect part = GeometryUtils.Intersect(leaf.rect, ground);
                float step = _page / ground.width;
                if (!_batches.TryGetValue(kind, out Batch? batch)) _batches.Add(kind, batch = new Batch());
                float left = x + (part.x - ground.x) * step, low = y + (part.y - ground.y) * step;
                batch.Add(
                    MatrixFor(left, low, part.width * step, part.height * step, _color),
                    new Vector4(part.width, part.height, part.x, part.y));
            }
        }
        if (painted == 0) return;
        Graphics.SetTargets(_color, _normal);
        foreach ((int kind, Batch batch) in _batches) Draw(_surface.materials[kind]!, s_onPage, s_onGround, batch);
    }

    /// <summary>Updates the page table for the squares in view. Its texels contain the column, row and level of a page.</summary>
    void WriteTable()
    {
        foreach (Chunk chunk in _visible)
            if (_pages.TryGetValue(chunk, out (int Page, LinkedListNode<Chunk> Node) known))
            {
                int side = 1 << chunk.Level;
                _tableQuads.Add(
                    MatrixFor(chunk.X << chunk.Level, chunk.Z << chunk.Level, side, side, _table),
                    new Vector4(known.Page % _settings.size, known.Page / _settings.size, chunk.Level, 255) / 255f);
            }
        if (_tableQuads.count == 0) return;
        Graphics.SetTarget(_table);
        Draw(_tableMaterial, s_onTable, s_address, _tableQuads);
    }

    void Draw(Material material, int matrixProperty, int valueProperty, Batch batch)
    {
        for (int from = 0; from < batch.count; from += _identities.Length)
        {
            int count = Math.Min(batch.count - from, _identities.Length);
            _block.Clear();
            _block.SetMatrixArray(matrixProperty, batch.matrices.AsSpan(from, count));
            _block.SetVectorArray(valueProperty, batch.values.AsSpan(from, count));
            Graphics.DrawMeshesNow(_quad, 0, material, 0, _identities.AsSpan(0, count), _block);
        }
        batch.count = 0;
    }

    /// <summary>
    /// Returns the matrix that maps the unit quad to a rectangle of the target, in texels. The quad gets the depth of the near plane.
    /// </summary>
    static Matrix4x4 MatrixFor(float x, float y, float width, float height, RenderTexture target)
    {
        Matrix4x4 m = Matrix4x4.identity;
        m.m00 = 2 * width / target.width;
        m.m11 = 2 * height / target.height;
        m.m22 = 0;
        m.m03 = 2 * x / target.width - 1;
        m.m13 = 2 * y / target.height - 1;
        m.m23 = -1;
        return m;
    }

    /// <param name="low">x and y of the quad's lower left vertex. Those of the upper right one are 1.</param>
    internal static Mesh MakeQuad(float low)
    {
        var mesh = new Mesh { name = "Page" };
        mesh.SetVertices([new(low, 1, 0), new(low, low, 0), new(1, low, 0), new(1, 1, 0)]);
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)[new(0, 1), new(0, 0), new(1, 0), new(1, 1)]);
        mesh.SetIndices([0, 1, 2, 2, 3, 0]);
        return mesh;
    }

    public void Dispose()
    {
        foreach (Engine.Object? part in (Engine.Object?[])[_color, _normal, _table, _tableMaterial, _quad]) Engine.Object.Destroy(part);
    }
}
