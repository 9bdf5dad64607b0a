using System;

namespace Engine;

/// <summary>
/// Where the bones of one skinned renderer stand:
/// three rows of a matrix each, in a buffer that all of them share and shaders read as texels.
/// </summary>
sealed class BonePlaces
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

    /// <summary>From the mesh's space into the world. What hangs on a bone that isn't there stays as the mesh has it.</summary>
    public static Matrix4x4 PlaceOf(int bone, Transform?[] bones, Matrix4x4[] toBones, in Matrix4x4 otherwise)
    {
        if (bone >= bones.Length || bones[bone] is not { isDestroyed: false } carrier) return otherwise;
        return bone < toBones.Length ? carrier.localToWorldMatrix * toBones[bone] : carrier.localToWorldMatrix;
    }

    /// <summary>Those of a new moment.</summary>
    public void Fill(Transform?[] bones, Mesh mesh, in Matrix4x4 otherwise)
    {
        int count = mesh.boneParts.Length;
        if (_rows.Length != count * 3) _rows = new Vector4[count * 3];
        for (int i = 0; i < count; i++)
        {
            Matrix4x4 place = PlaceOf(i, bones, mesh.toBones, otherwise);
            if (i == 0) isMirrored = place.determinant < 0;
            InstanceData.WriteRows(place, _rows.AsSpan(i * 3));
        }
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
