namespace Engine.UI;

/// <summary>Clips graphics below it in the hierarchy to the shape of the graphic on its own object.</summary>
[Stored]
public sealed partial class Mask : InterfaceBehaviour, IRaycastFilter
{
    [Stored] bool _showsShape = true;

    public bool showsShape
    {
        get => _showsShape;
        set
        {
            _showsShape = value;
            Canvas.FindAbove(transform)?.MarkStructure();
        }
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) =>
        !isActiveAndEnabled || RectTransformUtility.RectangleContainsScreenPoint(rectTransform, screenPoint, eventCamera);

    protected override void OnEnable() => Canvas.FindAbove(transform)?.MarkStructure();
    protected override void OnDisable() => Canvas.FindAbove(transform)?.MarkStructure();
}
