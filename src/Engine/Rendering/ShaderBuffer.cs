using System;

namespace Engine;

/// <summary>Data on the graphics card that shaders read as a uniform block.</summary>
public abstract class ShaderBuffer : IDisposable
{
    internal readonly GpuBuffer gpu;

    public int count { get; }
    /// <summary>Size of one element in bytes.</summary>
    public int stride { get; }

    private protected ShaderBuffer(int count, int stride)
    {
        if (count < 1 || stride < 1) throw new ArgumentException($"A buffer can't have {count} elements of {stride} bytes");
        (this.count, this.stride) = (count, stride);
        gpu = new GpuBuffer(GetType().Name, count * stride);
    }

    public void SetData<T>(ReadOnlySpan<T> data) where T : unmanaged => gpu.Write(data);

    public void Dispose() => gpu.Dispose();
}

public sealed class ComputeBuffer(int count, int stride) : ShaderBuffer(count, stride);

public sealed class GraphicsBuffer(int count, int stride) : ShaderBuffer(count, stride);

/// <summary>Identifies a material's buffer.</summary>
public readonly record struct GraphicsBufferHandle(uint value);

/// <summary>The part of a buffer that a uniform block reads, in bytes. A size of 0 means everything from the offset on.</summary>
sealed record BufferRange(ShaderBuffer buffer, int offset, int size);
