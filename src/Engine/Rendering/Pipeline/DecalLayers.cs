using System;

namespace Engine;

/// <summary>
/// Assigns stencil bits to the visible decals. Opaque surfaces set the bits of the decals that they receive.
/// The stencil buffer has only eight bits, so decals with the same rendering layers share a bit.
/// </summary>
sealed class DecalLayers
{
    readonly uint[] _masks = new uint[8];
    int _count;

    public void Clear() => _count = 0;

    /// <returns>The decal's stencil bit. With more than eight different layer masks, the last ones share a bit.</returns>
    public uint BitFor(uint layers)
    {
        int index = Array.IndexOf(_masks, layers, 0, _count);
        if (index < 0 && _count < _masks.Length) _masks[index = _count++] = layers;
        else if (index < 0) _masks[index = _count - 1] |= layers;
        return (uint)BitOf(index);
    }

    /// <summary>
    /// Adds the decals' stencil bits to a shader's stencil settings: opaque surfaces set the bits of the decals that they receive.
    /// The shader's own stencil values are limited to the bits that no decal uses.
    /// </summary>
    public GpuStencil Combine(GpuStencil own, uint layers, bool isSolid)
    {
        int all = BitsOf(uint.MaxValue), others = ~all;
        own.readMask &= (byte)others;
        own.writeMask &= (byte)others;
        // Only the stencil operations Keep and Replace can be combined with decal bits.
        // With other operations, surfaces receive the decals of what is behind them.
        if (!isSolid || own.pass is not (GpuStencilOperation.Keep or GpuStencilOperation.Replace)) return own;
        return own with
        {
            reference = (byte)(own.reference & others | BitsOf(layers)),
            writeMask = (byte)(own.pass == GpuStencilOperation.Replace ? 255 : all),
            pass = GpuStencilOperation.Replace,
        };
    }

    /// <summary>Bits of all decals that a surface on these layers receives.</summary>
    byte BitsOf(uint layers)
    {
        int bits = 0;
        for (int i = 0; i < _count; i++)
            if ((_masks[i] & layers) != 0) bits |= BitOf(i);
        return (byte)bits;
    }

    /// <summary>
    /// Decals take the bits in the order 6 to 0, then 7. The low bits and bit 7 come last, because shaders use them for other purposes.
    /// </summary>
    static int BitOf(int index) => 1 << (6 - index & 7);
}
