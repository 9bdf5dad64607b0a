using System;

namespace Engine;

/// <summary>
/// Which rendering layers the decals in view ask for.
/// Solid surfaces note in the stencil whose decals they receive; it has eight bits,
/// so each stands for all decals that ask for the same layers.
/// </summary>
sealed class DecalLayers
{
    readonly uint[] _asked = new uint[8];
    int _count;

    public void Clear() => _count = 0;

    /// <returns>The decal's bit. Beyond eight kinds of decals the last ones share theirs.</returns>
    public uint Ask(uint layers)
    {
        int place = Array.IndexOf(_asked, layers, 0, _count);
        if (place < 0 && _count < _asked.Length) _asked[place = _count++] = layers;
        else if (place < 0) _asked[place = _count - 1] |= layers;
        return (uint)BitOf(place);
    }

    /// <summary>
    /// A shader's own stencil, which keeps to the other bits. Solid surfaces note beside its mark which decals they receive.
    /// One that counts or clears its marks can't, and receives what lies behind it does.
    /// </summary>
    public GpuStencil Beside(GpuStencil own, uint layers, bool isSolid)
    {
        int all = BitsOf(uint.MaxValue), others = ~all;
        own.readMask &= (byte)others;
        own.writeMask &= (byte)others;
        if (!isSolid || own.pass is not (GpuStencilOperation.Keep or GpuStencilOperation.Replace)) return own;
        return own with
        {
            reference = (byte)(own.reference & others | BitsOf(layers)),
            writeMask = (byte)(own.pass == GpuStencilOperation.Replace ? 255 : all),
            pass = GpuStencilOperation.Replace,
        };
    }

    /// <summary>The bits of all decals that a surface on these layers receives.</summary>
    byte BitsOf(uint layers)
    {
        int bits = 0;
        for (int i = 0; i < _count; i++)
            if ((_asked[i] & layers) != 0) bits |= BitOf(i);
        return (byte)bits;
    }

    /// <summary>Shaders mark things by small numbers, or by the highest bit, so those are taken last.</summary>
    static int BitOf(int place) => 1 << (6 - place & 7);
}
