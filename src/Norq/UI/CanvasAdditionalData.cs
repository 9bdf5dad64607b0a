using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Read by scripts.</summary>
[Stored]
public sealed partial class CanvasAdditionalData : Behaviour
{
    /// <summary>Shows the canvas while that is hidden.</summary>
    public RawImage? captureToRenderTextureWhenHide;
}
