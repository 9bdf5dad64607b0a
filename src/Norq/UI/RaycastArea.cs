using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Takes clicks and shows nothing.</summary>
[Stored]
public sealed partial class RaycastArea : Graphic
{
    public void SetRayCast(bool active) => raycastTarget = active;

    protected override void Fill(VertexList vertices) { }
}
