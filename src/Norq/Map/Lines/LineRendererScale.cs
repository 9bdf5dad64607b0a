using Engine;

namespace Norq;

/// <summary>Adapts the width of the line on its object to the object's scale along x.</summary>
[Stored, Requires(typeof(LineRenderer))]
public sealed partial class LineRendererScale : Engine.Behaviour
{
    /// <summary>The line's <see cref="RibbonRenderer.widthScale"/> at scale 1.</summary>
    public float width = 0.1f;

    float _lastWidth = float.NaN;

    protected override void OnCreate() => Apply();
    protected override void OnLateUpdate() => Apply();

    void Apply()
    {
        float now = width * transform.lossyScale.x;
        if (now == _lastWidth) return;
        GetComponent<LineRenderer>()!.widthScale = _lastWidth = now;
    }
}
