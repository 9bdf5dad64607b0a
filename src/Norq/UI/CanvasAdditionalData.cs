using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Settings of a canvas. Only scripts read them.</summary>
[Stored]
public sealed partial class CanvasAdditionalData : Behaviour
{
    /// <summary>Shows a captured image of the canvas while the canvas is hidden.</summary>
    public RawImage? captureToRenderTextureWhenHide;
}
