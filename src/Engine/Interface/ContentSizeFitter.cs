namespace Engine.UI;

/// <summary>Makes its rectangle as large as its content wishes.</summary>
[Stored]
public sealed partial class ContentSizeFitter : InterfaceBehaviour, ILayoutController, IAnimated
{
    public enum FitMode { Unconstrained, MinSize, PreferredSize }

    [Stored] FitMode _horizontalFit, _verticalFit;

    public FitMode horizontalFit { get => _horizontalFit; set => Set(ref _horizontalFit, value); }
    public FitMode verticalFit { get => _verticalFit; set => Set(ref _verticalFit, value); }

    public void SetLayoutHorizontal() => Fit(0, _horizontalFit);
    public void SetLayoutVertical() => Fit(1, _verticalFit);

    protected override void OnEnable() => MarkDirty();

    protected override void OnDisable()
    {
        if (rectTransform.drivenByObject == this) rectTransform.drivenByObject = null;
        MarkDirty();
    }

    protected override void OnDimensionsChanged() => MarkDirty();

    void IAnimated.OnAnimated() => MarkDirty();

    void Fit(int axis, FitMode mode)
    {
        if (mode is not (FitMode.MinSize or FitMode.PreferredSize)) return;
        rectTransform.drivenByObject = this;
        rectTransform.SetSizeWithCurrentAnchors(axis, mode == FitMode.MinSize ? LayoutUtility.GetMinSize(rectTransform, axis) : LayoutUtility.GetPreferredSize(rectTransform, axis));
    }

    void Set(ref FitMode setting, FitMode value)
    {
        if (setting == value) return;
        setting = value;
        MarkDirty();
    }

    void MarkDirty() => LayoutRebuilder.MarkLayoutForRebuild(rectTransform);
}
