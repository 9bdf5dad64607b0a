using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Objects to draw. Opaque objects come first, grouped by material. Transparent objects follow, from far to near.
/// In both cases, render queue and sorting order have priority.
/// </summary>
sealed class DrawQueue
{
    /// <summary>Highest bit of the sort keys: set for transparent objects.</summary>
    const ulong TRANSPARENT = 1ul << 63;
    /// <summary>
    /// Transparent objects count as equally far away if their sort keys differ by less than this value (about 0.001% of the distance).
    /// Otherwise, rounding errors would change the drawing order of objects in one plane.
    /// </summary>
    const ulong ROUNDING = 1 << 9;

    static ulong[] s_equals = new ulong[16];

    DrawItem[] _items = new DrawItem[256];
    ulong[] _keys = new ulong[256];
    int[] _order = new int[256];

    public int count { get; private set; }

    /// <summary>Set while the opaque surfaces of this queue receive decals.</summary>
    public DecalLayers? decals;
    /// <summary>Whether this queue contains decals, which are only drawn where their stencil bit is set.</summary>
    public bool holdsDecals { private get; init; }
    /// <summary>Whether both sides of all surfaces are drawn, whatever their materials say.</summary>
    public bool showsBothSides { private get; init; }
    /// <summary>Whether the camera's projection mirrors everything, which reverses the winding order.</summary>
    public bool isViewMirrored { get; set; }
    /// <summary>Called by <see cref="DrawTransparents"/> before it draws text.</summary>
    public Action? textDrawing { private get; init; }

    public void Clear()
    {
        // Releases the references to meshes and materials of earlier frames.
        Array.Clear(_items, 0, count);
        count = 0;
    }

    /// <param name="distance">From the camera, for sorting.</param>
    public ref DrawItem Add(Material material, int sortingOrder, float distance, bool isMirrored)
    {
        if (count == _items.Length)
        {
            Array.Resize(ref _items, count * 2);
            Array.Resize(ref _keys, count * 2);
            Array.Resize(ref _order, count * 2);
        }
        int queue = material.renderQueue;
        uint depth = BitConverter.SingleToUInt32Bits(Math.Max(distance, 0));
        ulong order = (ulong)(Math.Clamp(sortingOrder, short.MinValue, short.MaxValue) - short.MinValue);
        _keys[count] = queue > Queues.LAST_OPAQUE
            ? TRANSPARENT | order << 47 | (ulong)Math.Min(queue, 8191) << 34 | (ulong)~depth << 2
            : (ulong)queue << 51 | order << 35 | (ulong)(material.number & 0x7FFFF) << 16 | (isMirrored ? 1u << 15 : 0) | depth >> 16;
        _order[count] = count;
        ref DrawItem item = ref _items[count++];
        item.material = material;
        item.isMirrored = isMirrored;
        return ref item;
    }

    public void Sort()
    {
        Array.Sort(_keys, _order, 0, count);
        for (int first = First(TRANSPARENT), end; first < count; first = end)
        {
            for (end = first + 1; end < count && _keys[end] - _keys[end - 1] < ROUNDING; end++) { }
            if (end - first > 1) SortByAge(_order.AsSpan(first, end - first));
        }
    }

    void SortByAge(Span<int> equals)
    {
        if (s_equals.Length < equals.Length) s_equals = new ulong[equals.Length * 2];
        for (int i = 0; i < equals.Length; i++) s_equals[i] = (ulong)_items[equals[i]].age << 32 | (uint)equals[i];
        Array.Sort(s_equals, 0, equals.Length);
        for (int i = 0; i < equals.Length; i++) equals[i] = (int)s_equals[i];
    }

    /// <summary>Draws the items whose render queue is in the range.</summary>
    /// <param name="passName">Draws only passes with this name. Null draws the passes that are meant for cameras.</param>
    public void Draw(int fromQueue = 0, int toQueue = int.MaxValue, string? passName = null, Material? material = null, int layerMask = -1)
    {
        int at = fromQueue <= Queues.LAST_OPAQUE ? 0 : First(TRANSPARENT), end = toQueue > Queues.LAST_OPAQUE ? count : First(TRANSPARENT);
        while (at < end)
        {
            int next = EndOfRun(at, end);
            Material current = _items[_order[at]].material;
            if (current.renderQueue >= fromQueue && current.renderQueue <= toQueue)
                DrawRun(at, next, material ?? current, passName, layerMask);
            at = next;
        }
    }

    /// <summary>Draws transparent objects whose sorting order is greater than the first number and at most the second.</summary>
    public void DrawTransparents(int above, int upTo, int layerMask)
    {
        for (int at = EndOfOrder(above), end = EndOfOrder(upTo), next; at < end; at = next)
        {
            next = EndOfRun(at, end);
            if (_items[_order[at]].isText) textDrawing?.Invoke();
            DrawRun(at, next, _items[_order[at]].material, null, layerMask);
        }
    }

    /// <summary>
    /// Returns the end of a run of items with the same material, which are drawn together, pass by pass.
    /// Transparent items with several passes are drawn one by one.
    /// </summary>
    int EndOfRun(int at, int end)
    {
        Material material = _items[_order[at]].material;
        bool isTogether = _keys[at] < TRANSPARENT || material.passCount == 1;
        do at++;
        while (isTogether && at < end && ReferenceEquals(_items[_order[at]].material, material));
        return at;
    }

    void DrawRun(int from, int to, Material material, string? passName, int layerMask)
    {
        if (material.shader is not { } shader) return;
        List<ShaderPass> passes = shader.source.passes;
        for (int i = 0; i < passes.Count; i++)
        {
            ShaderPass pass = passes[i];
            if (passName == null ? !pass.isDrawnByCameras : pass.name != passName) continue;
            if (shader.LeavesOut(pass) || !material.GetShaderPassEnabled(pass.name)) continue;
            GpuState state = pass.StateFor(material);
            if (showsBothSides) state.cull = GpuCull.None;
            DrawPass(from, to, material, i, state, layerMask);
        }
    }

    void DrawPass(int from, int to, Material material, int pass, GpuState state, int layerMask)
    {
        GpuStencil stencil = state.stencil;
        ShaderProgram? program = null;
        PipelineKeyword keywords = default;
        ShaderProperties? own = null;
        uint layers = 0;
        for (int i = from; i < to; i++)
        {
            ref DrawItem item = ref _items[_order[i]];
            if ((layerMask >> item.layer & 1) == 0) continue;
            bool isMirrored = item.isMirrored != isViewMirrored;
            if (program == null || item.keywords != keywords || !ReferenceEquals(item.own, own) || isMirrored != state.isMirrored
                || item.layers != layers && (decals != null || holdsDecals))
            {
                keywords = item.keywords;
                own = item.own;
                layers = item.layers;
                state.isMirrored = isMirrored;
                program = material.Program(pass, keywords);
                if (program == null) continue;
                if (decals != null) state.stencil = decals.Combine(stencil, layers, state.writesDepth);
                else if (holdsDecals) state.stencil = new GpuStencil(GpuCompare.NotEqual, 0, readMask: (byte)layers);
                program.Apply(material, own);
                GraphicsDevice.SetState(state);
            }
            DrawItem(ref item, program);
        }
    }

    /// <summary>Draws a single item immediately, without a queue.</summary>
    public static void DrawNow(ref DrawItem item, int pass)
    {
        if (item.material.shader is not { } shader || item.material.Program(pass, item.keywords) is not { } program) return;
        program.Apply(item.material, item.own);
        GraphicsDevice.SetState(shader.source.passes[pass].StateFor(item.material) with { isMirrored = item.isMirrored });
        DrawItem(ref item, program);
    }

    static void DrawItem(ref DrawItem item, ShaderProgram program)
    {
        if (program.hasNormalMap) item.mesh.NeedTangents();
        GpuVertices vertices = item.mesh.gpu;
        ref readonly SubMesh part = ref item.mesh.Part(item.subMesh);
        if (part.count == 0) return;
        if (item.instances is { } instances)
        {
            instances.Connect(vertices);
            GraphicsDevice.Draw(vertices, Mesh.TopologyOf(part), part.start, part.count, instances.count);
            instances.Disconnect(item.mesh);
            return;
        }
        if (item.bones is { } bones) GraphicsDevice.SetUniform(program.firstBoneLocation, bones.Upload());
        GraphicsDevice.SetUniform(program.matrixLocation, item.objectToWorld);
        GraphicsDevice.Draw(vertices, Mesh.TopologyOf(part), part.start, part.count);
    }

    /// <summary>Returns the index after the transparent items with this sorting order or a lower one.</summary>
    int EndOfOrder(int sortingOrder) => sortingOrder >= short.MaxValue ? count
        : First(TRANSPARENT | (ulong)(Math.Max(sortingOrder + 1L, short.MinValue) - short.MinValue) << 47);

    int First(ulong key)
    {
        int low = 0, high = count;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if (_keys[middle] < key) low = middle + 1;
            else high = middle;
        }
        return low;
    }
}
