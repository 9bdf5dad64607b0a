using Engine;
using Engine.UI;

namespace Norq.UI;

/// <summary>
/// Moves the vertices of the graphic on the same object, then skews it. Only affects graphics with exactly four vertices.
/// </summary>
[Stored]
public sealed partial class SkewMeshEffect : InterfaceBehaviour, IMeshModifier, IAnimated
{
    public float vSkew, hSkew;
    public Vector3 offsetV0, offsetV1, offsetV2, offsetV3;

    public void ModifyMesh(VertexList mesh)
    {
        if (!isActiveAndEnabled || mesh.vertexCount != 4) return;
        CanvasVertex a = Move(mesh[0], offsetV0), b = Move(mesh[1], offsetV1), c = Move(mesh[2], offsetV2), d = Move(mesh[3], offsetV3);
        mesh.SetTriangles([a, b, c, c, d, a]);
    }

    CanvasVertex Move(CanvasVertex vertex, Vector3 offset)
    {
        Vector3 position = vertex.position + offset;
        vertex.position = new Vector3(position.x + hSkew * position.y, position.y + vSkew * position.x, position.z);
        return vertex;
    }

    protected override void OnEnable() => Redraw();
    protected override void OnDisable() => Redraw();
    void IAnimated.OnAnimated() => Redraw();

    void Redraw() => GetComponent<Graphic>()?.MarkVerticesDirty();
}
