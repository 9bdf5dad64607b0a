/*
 * Builds each part of the ring as a child object with its own mesh and material. Init has to run
 * first, as it creates these objects with empty meshes; ChangeProportion then fills the meshes,
 * and can be called again whenever the values change. For each part, SetVerts writes the vertices
 * into shared lists and SetTriangles connects them purely by their position in those lists, so the
 * two methods must agree on the order. The lists are refilled for every part.
 */
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// A three-dimensional ring chart. Larger parts are also higher, except for the last part, which always has the base height.
/// </summary>
[Stored]
public sealed partial class DoughnutModel : Behaviour
{
    /// <summary>
    /// Equals the number of proportions that ChangeProportion takes; a higher part count would read
    /// past them.
    /// </summary>
    const int MAX_PARTS = 5;

    /// <summary>
    /// Largest size of the mesh's faces: UnitAngle in degrees along the ring, UnitWidth in units across it. Values below 1 count as 1.
    /// UnitHeight has no effect.
    /// </summary>
    public int UnitAngle = 1, UnitHeight = 2, UnitWidth = 2;
    /// <summary>
    /// Replaces the alpha value of each colour that is used, in the Colors array itself.
    /// </summary>
    public float Alpha;
    public Material? BaseMaterial;
    /// <summary>
    /// Needs at least one entry for each part, since ChangeProportion reads it by the part's index.
    /// </summary>
    public Color[]? Colors = [];

    int _baseHeight, _increaseHeight, _partNum, _outRadius, _innerRadius;
    Mesh[] _meshes = [];
    Material[] _materials = [];
    readonly List<Vector3> _vertices = [], _normals = [];
    readonly List<Vector2> _uvs = [];
    readonly List<int> _triangles = [];
    readonly List<float> _columns = [], _rings = [];

    public void Init(int baseHeight, int increaseHeight, int partNum, int outRadius, int innerRadius)
    {
        // Runs backwards because destroying a child at once moves the later ones down. Inactive
        // children are kept.
        for (int i = transform.childCount - 1; i >= 0; i--)
            if (transform.GetChild(i).sceneObject is { activeSelf: true } part) DestroyNow(part);
        // Has to run before the arrays are replaced below, or the old meshes and materials could
        // no longer be reached.
        Clear();
        partNum = AuthoredCount.Limit(partNum, this);
        _baseHeight = baseHeight;
        _increaseHeight = increaseHeight;
        _outRadius = outRadius;
        _innerRadius = innerRadius;
        _partNum = partNum;
        _meshes = new Mesh[partNum];
        _materials = new Material[partNum];
        for (int i = 0; i < partNum; i++)
        {
            var part = new SceneObject("part", typeof(MeshFilter), typeof(MeshRenderer)) { tag = tag, layer = sceneObject.layer };
            part.transform.SetParent(transform, false);
            part.GetComponent<MeshFilter>()!.sharedMesh = _meshes[i] = new Mesh();
            // Each part gets its own copy of the material, so that it can have its own colour.
            part.GetComponent<MeshRenderer>()!.sharedMaterial = _materials[i] = new Material(BaseMaterial!);
        }
    }

    /// <summary>Sets the proportions of the parts, in their order around the ring. 1 is the whole ring.</summary>
    public void ChangeProportion(float p1, float p2, float p3, float p4, float p5)
    {
        if (_partNum > MAX_PARTS)
        {
            Log.Error("Chart", "param's length illegal");
            return;
        }
        ReadOnlySpan<float> proportions = [p1, p2, p3, p4, p5];
        float angle = 0;
        for (int i = 0; i < _partNum; i++)
        {
            // Each part starts where the one before it ended: proportions of 0.25 and 0.5 cover 0
            // to 90 and 90 to 270 degrees. Parts don't fill the ring if the proportions add up to
            // less than 1.
            angle = DrawOnePart(angle, proportions[i], _meshes[i], isBaseHeight: i == _partNum - 1);
            Colors![i].a = Alpha;
            _materials[i].color = Colors[i];
        }
    }

    /// <summary>Returns the angle at which the part ends.</summary>
    float DrawOnePart(float baseAngle, float proportion, Mesh mesh, bool isBaseHeight)
    {
        float end = baseAngle + Maths.Clamp01(proportion) * 360;
        // With a base height of 10 and an increase of 20, a proportion of 0.25 gives a height of
        // 15.
        SetVerts(baseAngle, end, _baseHeight + (isBaseHeight ? 0 : _increaseHeight * proportion));
        SetTriangles(_columns.Count, _rings.Count);
        mesh.Clear();
        mesh.SetVertices(CollectionsMarshal.AsSpan(_vertices));
        mesh.SetNormals(CollectionsMarshal.AsSpan(_normals));
        mesh.SetCoordinates(0, CollectionsMarshal.AsSpan(_uvs));
        mesh.SetIndices(CollectionsMarshal.AsSpan(_triangles));
        return end;
    }

    /// <summary>
    /// Adds the vertices: first the top, column by column, then the inner and the outer wall, then the faces at the start and the end of
    /// the part.
    /// </summary>
    void SetVerts(float start, float end, float height)
    {
        _vertices.Clear();
        _normals.Clear();
        _uvs.Clear();
        Divide(_columns, start, end, UnitAngle);
        // The exact end is added even if the last step has reached it. The part therefore has at
        // least two columns, also at proportion 0; a repeated column only yields faces without
        // area.
        _columns.Add(end);
        Divide(_rings, _innerRadius, _outRadius, UnitWidth);
        // Closes the gap that a width not divisible by the step leaves: radii 10 to 15 in steps of
        // 2 give 10, 12, 14 and then 15.
        if (_rings[^1] < _outRadius) _rings.Add(_outRadius);

        float top = transform.localPosition.y + height;
        foreach (float angle in _columns)
        {
            (float sine, float cosine) = MathF.SinCos(angle * Maths.DEG_TO_RAD);
            foreach (float radius in _rings) Add(new Vector3(sine * radius, top, cosine * radius), Vector3.up, 0);
        }
        // The walls and faces copy their upper edge from the top's vertices, so the top has to be
        // complete by now.
        AddWall(0, height);
        AddWall(_rings.Count - 1, height);
        AddFace(0, -1, height);
        AddFace(_columns.Count - 1, 1, height);
    }

    /// <summary>
    /// Fills the list with from and each further full step up to and including to. A step below 1
    /// is raised to 1, which keeps the loop from running forever.
    /// </summary>
    static void Divide(List<float> steps, float from, float to, int step)
    {
        steps.Clear();
        steps.Add(from);
        for (float at = from + Math.Max(1, step); at <= to; at += Math.Max(1, step)) steps.Add(at);
    }

    /// <summary>
    /// Adds a lower and an upper vertex for each column, in this order. They are separate from the
    /// top's vertices because they need other normals and texture positions.
    /// </summary>
    void AddWall(int ring, float height)
    {
        for (int column = 0; column < _columns.Count; column++)
        {
            Vector3 high = _vertices[column * _rings.Count + ring], low = high - new Vector3(0, height, 0);
            Add(low, -low.normalized, height);
            Add(high, -high.normalized, height);
        }
    }

    void AddFace(int column, int side, float height)
    {
        (float sine, float cosine) = MathF.SinCos(_columns[column] * Maths.DEG_TO_RAD);
        // This is the direction in which the angle grows. A side of -1 turns it round for the
        // start of the part, so both end faces look away from the part.
        var normal = new Vector3(cosine * side, 0, -sine * side);
        for (int ring = 0; ring < _rings.Count; ring++)
        {
            Vector3 high = _vertices[column * _rings.Count + ring];
            Add(high - new Vector3(0, height, 0), normal, height);
            Add(high, normal, 0);
        }
    }

    /// <summary>Adds a vertex. The texture is projected from above, and moved by <paramref name="shift"/>.</summary>
    void Add(Vector3 position, Vector3 normal, float shift)
    {
        // The width and depth of the ring plus the greatest height, so that positions stay within
        // 0 to 1. With heights 10 and 20 and radius 35 the scale is 100: the top's far edge lies
        // at 1, and its near edge at 0.3, or at 0 with a shift of 30.
        float scale = _baseHeight + _increaseHeight + 2 * _outRadius;
        _vertices.Add(position);
        _normals.Add(normal);
        _uvs.Add(new Vector2(position.x + _outRadius, position.z + _baseHeight + _increaseHeight + _outRadius - shift) / scale);
    }

    /// <summary>
    /// Follows the order of SetVerts. With 3 columns and 2 rings, the top has vertices 0 to 5, the
    /// inner wall 6 to 11, the outer wall 12 to 17, the start face 18 to 21 and the end face 22 to
    /// 25.
    /// </summary>
    void SetTriangles(int columns, int rings)
    {
        _triangles.Clear();
        for (int ring = 0; ring < rings - 1; ring++)
            for (int column = 0; column < columns - 1; column++)
            {
                int a = column * rings + ring;
                AddQuad(a, a + 1, a + rings + 1, a + rings);
            }
        int next = columns * rings;
        for (int i = 0; i < columns - 1; i++, next += 2) AddQuad(next, next + 1, next + 3, next + 2);
        next = columns * rings + 2 * columns;
        // The corners run the other way round than on the inner wall, because this wall is seen
        // from the opposite side. The two end faces differ in the same way.
        for (int i = 0; i < columns - 1; i++, next += 2) AddQuad(next, next + 2, next + 3, next + 1);
        next = columns * rings + 4 * columns;
        for (int i = 0; i < rings - 1; i++, next += 2) AddQuad(next, next + 2, next + 3, next + 1);
        next = columns * rings + 4 * columns + 2 * rings;
        for (int i = 0; i < rings - 1; i++, next += 2) AddQuad(next, next + 1, next + 3, next + 2);
    }

    /// <summary>
    /// Splits the quad along the diagonal from a to c. The corners must be given in order around
    /// its edge.
    /// </summary>
    void AddQuad(int a, int b, int c, int d) => _triangles.AddRange([a, b, c, c, d, a]);

    protected override void OnDestroy() => Clear();

    void Clear()
    {
        foreach (Mesh mesh in _meshes) Destroy(mesh);
        foreach (Material material in _materials) Destroy(material);
    }
}
