using System;
using System.Text;

namespace Engine;

/// <summary>Hashes names to 32-bit numbers that are the same in every run (FNV-1a).</summary>
static class NameHash
{
    public static int Of(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        uint hash = 2166136261;
        foreach (byte letter in Encoding.UTF8.GetBytes(name)) hash = (hash ^ letter) * 16777619;
        return (int)hash;
    }
}
