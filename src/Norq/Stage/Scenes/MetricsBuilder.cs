using System;
using Engine;

namespace Norq;

/// <summary>A box whose sides are whole units long. It helps authors to measure distances.</summary>
[Stored]
public sealed partial class MetricsBuilder : Behaviour
{
    const float TEXTURE_SIZE_PER_UNIT = 0.5f;

    /// <summary>Whether the object snaps to a grid, so that its box begins and ends at whole units.</summary>
    public bool gridsSnapping = true;
    public int x = 2, y = 2, z = 2;

    Vector3Int _size;
    Mesh? _mesh;

    protected override void OnUpdate()
    {
        var size = new Vector3Int(x, y, z);
        if (_mesh == null || size != _size) Rebuild(size);
        if (!gridsSnapping) return;
        Vector3 half = new Vector3(x, y, z) * 0.5f, low = transform.position - half;
        transform.position = half + new Vector3(MathF.Floor(low.x), MathF.Floor(low.y), MathF.Floor(low.z));
    }

    protected override void OnDestroy() => Destroy(_mesh);

    void Rebuild(Vector3Int size)
    {
        Destroy(_mesh);
        _size = size;
        _mesh = Build(size);
        if (GetComponentInChildren<MeshFilter>() is { } filter) filter.sharedMesh = _mesh;
        if (GetComponentInChildren<MeshCollider>() is { } collider) collider.sharedMesh = _mesh;
    }

    /// <summary>Builds faces in the order back, front, top, bottom, left, right. All of them face outwards.</summary>
    static Mesh Build(Vector3Int size)
    {
        Vector3 half = new Vector3(size.x, size.y, size.z) * 0.5f;
        Span<Vector3> corners = stackalloc Vector3[24];
        Span<Vector2> uvs = stackalloc Vector2[24];
        Span<int> triangles = stackalloc int[36];
        for (int face = 0; face < 6; face++)
        {
            int first = face * 4;
            bool isReversed = face is 1 or 3 or 5;
            for (int i = 0; i < 4; i++)
            {
                // The vertices go around the face. For every second face, their order is reversed, so that the face points outwards.
                int corner = isReversed ? (4 - i) % 4 : i;
                var fraction = new Vector2(corner is 1 or 2 ? 1 : 0, corner is 2 or 3 ? 1 : 0);
                Vector2 flat = face < 2 ? half.xy() : face < 4 ? half.xz() : half.yz(), position = (fraction * 2 - Vector2.one) * flat;
                corners[first + i] = face switch
                {
                    0 => position.xy(-half.z), 1 => position.xy(half.z),
                    2 => position.xz(half.y), 3 => position.xz(-half.y),
                    4 => position.yz(-half.x), _ => position.yz(half.x),
                };
                uvs[first + i] = fraction * flat * 2 * TEXTURE_SIZE_PER_UNIT;
            }
            ReadOnlySpan<int> order = [0, 2, 1, 0, 3, 2];
            for (int i = 0; i < 6; i++) triangles[face * 6 + i] = first + order[i];
        }
        var mesh = new Mesh { name = $"Cube_{size.x}x{size.y}x{size.z}" };
        mesh.SetVertices(corners);
        mesh.SetCoordinates(0, uvs);
        mesh.SetIndices(triangles);
        return mesh;
    }
}
