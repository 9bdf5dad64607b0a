using System;

namespace Engine;

/// <summary>
/// The bone matrices of one skinned renderer, three rows each.
/// They are uploaded to a buffer that all skinned renderers share, and that shaders read as texels.
/// </summary>
sealed class BoneMatrices
{
    /// <summary>Size of the shared buffer in bytes: 65,536 texels, which every graphics card can read.</summary>
    const int STREAM = 65536 * 16;

    static GpuBuffer? s_stream;
    static GpuTexels? s_texels;

    Vector4[] _rows = [];
    /// <summary>
    /// Offset of the last upload in the shared buffer, and the buffer's <see cref="GpuBuffer.generation"/> at that time.
    /// The generation is -1 if the matrices have been updated since then.
    /// </summary>
    int _offset, _generation;

    /// <summary>Whether the bones mirror the mesh, which reverses its winding order. Only the first bone is checked.</summary>
    public bool isMirrored { get; private set; }
    /// <summary>World-space bounds of all vertices that follow the bones.</summary>
    public Bounds bounds { get; private set; }

    /// <summary>Updates the matrices and bounds to the bones' current transforms.</summary>
    public void Fill(Transform?[] bones, Mesh mesh, in Matrix4x4 missingBone)
    {
        Bounds?[] parts = mesh.boneParts;
        if (_rows.Length != parts.Length * 3) _rows = new Vector4[parts.Length * 3];
        Vector3 low = Vector3.one * float.PositiveInfinity, high = -low;
        for (int i = 0; i < parts.Length; i++)
        {
            // From mesh space to world space. Vertices of a missing bone keep their position in the mesh.
            Matrix4x4 toWorld = missingBone;
            if (i < bones.Length && bones[i] is { isDestroyed: false } bone)
            {
                toWorld = bone.LocalToWorld;
                if (i < mesh.toBones.Length) toWorld *= mesh.toBones[i];
            }
            InstanceData.WriteRows(toWorld, _rows.AsSpan(i * 3));
            if (parts[i] is not { } part) continue;
            Bounds box = GeometryUtils.TransformBounds(toWorld, part);
            low = Vector3.Min(low, box.min);
            high = Vector3.Max(high, box.max);
        }
        Bounds all = default;
        all.SetMinMax(low, high);
        bounds = all;
        isMirrored = InstanceData.IsMirrored(_rows);
        _generation = -1;
    }

    /// <summary>Uploads the matrices if necessary. Returns the index of their first texel, for the next draw.</summary>
    public int Upload()
    {
        s_stream ??= new GpuBuffer("bones", STREAM, streamed: true);
        s_texels ??= new GpuTexels("bones", s_stream);
        if (_generation != s_stream.generation)
        {
            _offset = s_stream.Append<Vector4>(_rows, 16);
            _generation = s_stream.generation;
        }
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
