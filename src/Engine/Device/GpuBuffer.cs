using System;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// A buffer on the graphics card, for example for vertices, indices or uniform blocks. Its data is either written at given offsets, or
/// appended in each frame.
/// </summary>
public sealed unsafe class GpuBuffer : GpuResource
{
    // Binding a buffer as an index buffer would change the bound vertex array, so all writes use a binding target that draw calls ignore.
    const BufferTargetARB WORK = BufferTargetARB.CopyWriteBuffer;

    readonly BufferUsageARB _usage;
    int _next;

    /// <summary>In bytes.</summary>
    public int size { get; private set; }

    /// <summary>Increases when a full buffer starts again at offset 0. Offsets of data that was appended before are then invalid.</summary>
    public int generation { get; private set; }

    public GpuBuffer(string name, int size, bool streamed = false) : base(name)
    {
        _usage = streamed ? BufferUsageARB.StreamDraw : BufferUsageARB.StaticDraw;
        Own(GraphicsDevice.gl.GenBuffer());
        Allocate(size, null);
    }

    public static GpuBuffer Of<T>(string name, ReadOnlySpan<T> data) where T : unmanaged
    {
        var buffer = new GpuBuffer(name, data.Length * sizeof(T));
        buffer.Write(data);
        return buffer;
    }

    public void Write<T>(ReadOnlySpan<T> data, int offset = 0) where T : unmanaged
    {
        int bytes = data.Length * sizeof(T);
        if (offset < 0 || bytes > size - offset)
            throw new ArgumentException($"{bytes} bytes at {offset} don't fit into buffer '{name}' of {size} bytes");
        GraphicsDevice.gl.BindBuffer(WORK, id);
        fixed (T* source = data)
            GraphicsDevice.gl.BufferSubData(WORK, offset, (nuint)bytes, source);
    }

    /// <summary>
    /// Appends data and returns its offset. Increases <see cref="generation"/> if the buffer was full: later draw calls can then no longer
    /// use older data.
    /// </summary>
    public int Append<T>(ReadOnlySpan<T> data, int alignment = 4) where T : unmanaged
    {
        int bytes = data.Length * sizeof(T), offset = (_next + alignment - 1) / alignment * alignment;
        if (bytes == 0) return offset;
        GL gl = GraphicsDevice.gl;
        gl.BindBuffer(WORK, id);
        if (bytes > size - offset)
        {
            Allocate(Math.Max(size, bytes * 2), null); // earlier draw calls keep the old memory, so there is no need to wait for them
            generation++;
            offset = 0;
        }
        void* target = gl.MapBufferRange(WORK, offset, (nuint)bytes,
            MapBufferAccessMask.WriteBit | MapBufferAccessMask.InvalidateRangeBit | MapBufferAccessMask.UnsynchronizedBit);
        fixed (T* source = data)
            System.Buffer.MemoryCopy(source, target, bytes, bytes);
        gl.UnmapBuffer(WORK);
        _next = offset + bytes;
        return offset;
    }

    void Allocate(int bytes, void* data)
    {
        size = bytes;
        GraphicsDevice.gl.BindBuffer(WORK, id);
        GraphicsDevice.gl.BufferData(WORK, (nuint)bytes, data, _usage);
    }

    protected override void Free() => GraphicsDevice.gl.DeleteBuffer(id);
}
