using Engine;
using Engine.UI;

namespace Norq;

/// <summary>An invisible area that receives pointer events.</summary>
[Stored]
public sealed partial class RaycastArea : Graphic
{
    public void SetRayCast(bool active) => raycastTarget = active;

    protected override void Fill(VertexList vertices) { }
}
