using System;

namespace Engine;

/// <summary>
/// Where the bones of one skinned renderer stand:
/// three rows of a matrix each, in a buffer that all of them share and shaders read as texels.
/// </summary>
sealed class BoneMatrices
{
    /// <summary>As many texels as any graphics card reads.</summary>
    const int STREAM = 65536 * 16;

    static GpuBuffer? s_stream;
    static GpuTexels? s_texels;

    Vector4[] _rows = [];
    /// <summary>Where they lie in the stream, and in which of its turns: each pass and camera draws them.</summary>
    int _offset, _turn;

    /// <summary>They show the mesh as in a mirror.</summary>
    public bool isMirrored { get; private set; }
    /// <summary>Around all that hangs on them, in the world.</summary>
    public Bounds bounds { get; private set; }

    /// <summary>Those of a new moment.</summary>
    public void Fill(Transform?[] bones, Mesh mesh, in Matrix4x4 otherwise)
    {
        Bounds?[] parts = mesh.boneParts;
        if (_rows.Length != parts.Length * 3) _rows = new Vector4[parts.Length * 3];
        Vector3 low = Vector3.one * float.PositiveInfinity, high = -low;
        for (int i = 0; i < parts.Length; i++)
        {
            // From the mesh's space into the world. What hangs on a bone that isn't there stays as the mesh has it.
            Matrix4x4 place = otherwise;
            if (i < bones.Length && bones[i] is { isDestroyed: false } bone)
            {
                place = bone.LocalToWorld;
                if (i < mesh.toBones.Length) place *= mesh.toBones[i];
            }
            InstanceData.WriteRows(place, _rows.AsSpan(i * 3));
            if (parts[i] is not { } part) continue;
            Bounds box = GeometryUtils.TransformBounds(place, part);
            (low, high) = (Vector3.Min(low, box.min), Vector3.Max(high, box.max));
        }
        Bounds all = default;
        all.SetMinMax(low, high);
        bounds = all;
        isMirrored = InstanceData.IsMirrored(_rows);
        _turn = -1;
    }

    /// <summary>The texel where they begin, for the next draw.</summary>
    public int Send()
    {
        s_stream ??= new GpuBuffer("bones", STREAM, streamed: true);
        s_texels ??= new GpuTexels("bones", s_stream);
        if (_turn != s_stream.turn) (_offset, _turn) = (s_stream.Append<Vector4>(_rows, 16), s_stream.turn);
        return _offset / 16;
    }

    public static void Release()
    {
        s_texels?.Dispose();
        s_stream?.Dispose();
        s_texels = null;
        s_stream = null;
    }
}
