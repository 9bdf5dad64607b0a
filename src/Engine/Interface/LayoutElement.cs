namespace Engine.UI;

/// <summary>Wishes that are set by hand and count before those of the object's other components.</summary>
[Stored]
public sealed partial class LayoutElement : InterfaceBehaviour, ILayoutElement, IAnimated
{
    [Stored] float _minWidth = -1, _minHeight = -1, _preferredWidth = -1, _preferredHeight = -1, _flexibleWidth = -1, _flexibleHeight = -1;
    [Stored] bool _ignoreLayout;
    [Stored] int _layoutPriority = 1;

    public float minWidth { get => _minWidth; set => Set(ref _minWidth, value); }
    public float minHeight { get => _minHeight; set => Set(ref _minHeight, value); }
    public float preferredWidth { get => _preferredWidth; set => Set(ref _preferredWidth, value); }
    public float preferredHeight { get => _preferredHeight; set => Set(ref _preferredHeight, value); }
    public float flexibleWidth { get => _flexibleWidth; set => Set(ref _flexibleWidth, value); }
    public float flexibleHeight { get => _flexibleHeight; set => Set(ref _flexibleHeight, value); }
    /// <summary>The parent's group passes this object over.</summary>
    public bool ignoreLayout { get => _ignoreLayout; set => Set(ref _ignoreLayout, value); }
    public int layoutPriority { get => _layoutPriority; set => Set(ref _layoutPriority, value); }

    void ILayoutElement.MeasureHorizontal() { }
    void ILayoutElement.MeasureVertical() { }
    void IAnimated.OnAnimated() => MarkDirty();

    protected override void OnEnable() => MarkDirty();
    protected override void OnDisable() => MarkDirty();
    protected override void OnParentChanged() => MarkDirty();

    void Set<T>(ref T setting, T value) where T : struct, System.IEquatable<T>
    {
        if (setting.Equals(value)) return;
        setting = value;
        MarkDirty();
    }

    void MarkDirty() => LayoutRebuilder.MarkLayoutForRebuild(rectTransform);
}
