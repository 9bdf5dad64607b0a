using Silk.NET.OpenGL;

namespace Engine;

public enum GpuAttributeType : byte
{
    Float, Float2, Float3, Float4, Half2, Half4,
    /// <summary>Bytes and shorts that the shader reads as 0 to 1 (UNorm) or -1 to 1 (SNorm).</summary>
    UNorm8x4, SNorm8x4, UNorm16x2, SNorm16x4,
    /// <summary>Integers, for shader inputs such as ivec4 or uvec4.</summary>
    UInt8x4, UInt16x4, Int, UInt,
}

/// <summary>A shader input: its location in the shader, its type, and its offset in the vertex in bytes.</summary>
public readonly record struct GpuAttribute(int location, GpuAttributeType type, int offset);

/// <summary>How a buffer's bytes become shader inputs, with one element per vertex or per instance.</summary>
public sealed class GpuLayout
{
    internal readonly GpuAttribute[] attributes;
    public int stride { get; }
    public bool perInstance { get; }

    public GpuLayout(int stride, bool perInstance, params GpuAttribute[] attributes)
    {
        this.stride = stride;
        this.perInstance = perInstance;
        this.attributes = attributes;
    }
}

/// <summary>The input of a draw call: buffers with their layouts, and optional indices.</summary>
public sealed unsafe class GpuVertices : GpuResource
{
    internal readonly DrawElementsType indexType;
    internal readonly int indexSize;

    /// <param name="indices">Without indices, the vertices are drawn in order.</param>
    /// <param name="wideIndices">Whether the indices have 32 bits instead of 16.</param>
    public GpuVertices(string name, GpuBuffer? indices = null, bool wideIndices = false) : base(name)
    {
        Own(GraphicsDevice.gl.GenVertexArray());
        if (indices == null) return;
        indexType = wideIndices ? DrawElementsType.UnsignedInt : DrawElementsType.UnsignedShort;
        indexSize = wideIndices ? 4 : 2;
        GraphicsDevice.UseVertices(this);
        GraphicsDevice.gl.BindBuffer(BufferTargetARB.ElementArrayBuffer, indices.id);
    }

    /// <summary>
    /// Connects the layout's inputs to a buffer. To draw data that was newly appended to the buffer, call this again with its offset.
    /// </summary>
    public void Connect(GpuLayout layout, GpuBuffer buffer, int offset = 0)
    {
        GL gl = GraphicsDevice.gl;
        GraphicsDevice.UseVertices(this);
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, buffer.id);
        foreach (GpuAttribute attribute in layout.attributes)
        {
            uint location = (uint)attribute.location, stride = (uint)layout.stride;
            void* address = (void*)(offset + attribute.offset);
            (int count, VertexAttribPointerType type, Form form) = Describe(attribute.type);
            if (form == Form.Whole) gl.VertexAttribIPointer(location, count, (VertexAttribIType)type, stride, address);
            else gl.VertexAttribPointer(location, count, type, form == Form.Normalized, stride, address);
            gl.EnableVertexAttribArray(location);
            gl.VertexAttribDivisor(location, layout.perInstance ? 1u : 0u);
        }
    }

    /// <summary>Disconnects the layout's inputs from their buffer. Shaders then read the same constant for all vertices.</summary>
    public void Disconnect(GpuLayout layout)
    {
        GraphicsDevice.UseVertices(this);
        foreach (GpuAttribute attribute in layout.attributes) GraphicsDevice.gl.DisableVertexAttribArray((uint)attribute.location);
    }

    protected override void Free()
    {
        GraphicsDevice.Forget(this);
        GraphicsDevice.gl.DeleteVertexArray(id);
    }

    enum Form { Plain, Normalized, Whole }

    static (int count, VertexAttribPointerType type, Form form) Describe(GpuAttributeType type) => type switch
    {
        GpuAttributeType.Float => (1, VertexAttribPointerType.Float, Form.Plain),
        GpuAttributeType.Float2 => (2, VertexAttribPointerType.Float, Form.Plain),
        GpuAttributeType.Float3 => (3, VertexAttribPointerType.Float, Form.Plain),
        GpuAttributeType.Float4 => (4, VertexAttribPointerType.Float, Form.Plain),
        GpuAttributeType.Half2 => (2, VertexAttribPointerType.HalfFloat, Form.Plain),
        GpuAttributeType.Half4 => (4, VertexAttribPointerType.HalfFloat, Form.Plain),
        GpuAttributeType.UNorm8x4 => (4, VertexAttribPointerType.UnsignedByte, Form.Normalized),
        GpuAttributeType.SNorm8x4 => (4, VertexAttribPointerType.Byte, Form.Normalized),
        GpuAttributeType.UNorm16x2 => (2, VertexAttribPointerType.UnsignedShort, Form.Normalized),
        GpuAttributeType.SNorm16x4 => (4, VertexAttribPointerType.Short, Form.Normalized),
        GpuAttributeType.UInt8x4 => (4, VertexAttribPointerType.UnsignedByte, Form.Whole),
        GpuAttributeType.UInt16x4 => (4, VertexAttribPointerType.UnsignedShort, Form.Whole),
        GpuAttributeType.Int => (1, VertexAttribPointerType.Int, Form.Whole),
        _ => (1, VertexAttribPointerType.UnsignedInt, Form.Whole),
    };
}
