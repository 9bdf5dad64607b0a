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

    /// <summary>The bits of all decals that a surface on these layers receives.</summary>
    public byte BitsOf(uint layers)
    {
        int bits = 0;
        for (int i = 0; i < _count; i++)
            if ((_asked[i] & layers) != 0) bits |= BitOf(i);
        return (byte)bits;
    }

    /// <summary>What is left of the stencil to shaders that test it themselves.</summary>
    public byte othersBits => (byte)~BitsOf(uint.MaxValue);

    /// <summary>Shaders mark things by small numbers, or by the highest bit, so those are taken last.</summary>
    static int BitOf(int place) => 1 << (6 - place & 7);
}
