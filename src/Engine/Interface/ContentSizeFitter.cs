/*
 * Each axis set to MinSize or PreferredSize asks LayoutUtility for the content's size and applies
 * it to the rectangle, which is claimed through drivenByObject; enabling and disabling mark the
 * layout dirty.
 */
namespace Engine.UI;

/// <summary>Resizes its rectangle to the minimum or preferred size of its content.</summary>
[Stored]
public sealed partial class ContentSizeFitter : InterfaceBehaviour, ILayoutSetter
{
    public enum FitMode { Unconstrained, MinSize, PreferredSize }

    [Stored] FitMode _horizontalFit, _verticalFit;

    public FitMode horizontalFit { get => _horizontalFit; set => ChangeLayout(ref _horizontalFit, value); }
    public FitMode verticalFit { get => _verticalFit; set => ChangeLayout(ref _verticalFit, value); }

    public void SetLayoutHorizontal() => Fit(0, _horizontalFit);
    public void SetLayoutVertical() => Fit(1, _verticalFit);

    protected override void OnEnable() => MarkLayoutDirty();

    protected override void OnDisable()
    {
        // Gives up the claim only if this component still holds it, as another one may have taken
        // it over.
        if (rectTransform.drivenByObject == this) rectTransform.drivenByObject = null;
        MarkLayoutDirty();
    }

    void Fit(int axis, FitMode mode)
    {
        // An unconstrained axis returns before the claim and keeps its size.
        if (mode is not (FitMode.MinSize or FitMode.PreferredSize)) return;
        rectTransform.drivenByObject = this;
        float size = mode == FitMode.MinSize
            ? LayoutUtility.GetMinSize(rectTransform, axis)
            : LayoutUtility.GetPreferredSize(rectTransform, axis);
        rectTransform.SetSizeWithCurrentAnchors(axis, size);
    }
}
